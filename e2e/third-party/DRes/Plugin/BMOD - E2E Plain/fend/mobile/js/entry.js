// Entry of a third-party module: a classic script that uses the client through its globals.
(() => {
  const name = "BMOD - E2E Plain";
  const row = "idListPlain";
  const managers = app.IMPL.BASE.GetMdlMgr();
  const version = managers.GetAppMgr().GetBModVerByName(name);
  const message = new QXMS.MODEL.CImMsg("plain", new TOLM.CConfig());
  managers.GetInstantMessageMgr().AddMsgToTbl(message);
  // modules that were built with the client load before third-party modules, whatever the server's order
  const attendance = managers.mdlHRAMMgr;
  const rules = attendance.GetSchdRuleMgr();
  const { CWftLeave, CWftAppeal, HRAM } = QXMS.MODEL;
  const made = [new CWftLeave(), new CWftAppeal(), new HRAM.CSchdRule(), rules.GetCurSchdRule()];
  globalThis.plainFound = [made.length, app.IMPL.BMOD.HRAM.DisplayDayByMinutes(90)];
  let line = "";
  let isListed = false;
  let isReady = false;

  const texts = `${g_stFendRootDir}/DRes/Plugin/${name}/fend/lpk/${app.GetLocale()}/main.json?ver=${version}`;
  app.GetMainPage().iPageNav.Push({ view: "Plain", fnCb() {} });
  g_lpkMain.Merge(TOOLS.ParseJson(TOOLS.LoadFile(texts, true)));
  app.IMPL.RegistInitMainViewCb(({ ggstMainListData }) => {
    isListed = true;
    ggstMainListData.push([row, g_lpkMain._("plain.News"), "", 2500, "icon-xinwen", "#req_apv."]);
  });
  app.IMPL.BASE.tqInitModel.PrependTask((queue) => {
    plainFound.push("first task");
    queue.GoNext();
  });
  // third-party code expects that the script has run on the next line
  BatchLoadJs([`/DRes/Plugin/${name}/fend/mobile/js/news.js`], version);
  const news = new PlainNews();
  // a synchronous request
  const title = TOOLS.SynAjax({ url: "/KVB/CLI/GetTitle", method: "GET" }).iReturnData.ReadString("", "Title");
  app.IMPL.BASE.tqInitModel.AppendTask((queue) => {
    queue.PrependTask(() => {
      const self = queue.GetVar("cfgResult").ReadDWord("", "ID");
      // the client collects the rows of the main list before it runs this task
      if (isListed && queue.IsAjaxOk()) line = news.text(managers.GetUserMgr().GetUserNameById(self));
      // the tables of other modules load before this task runs
      plainFound.push(rules.GetComboInfo(true).length > 0);
      queue.GoNext();
    });
    queue.Ajax({ url: "/KVB/LCore/Self/Get", bShowLoadMask: false });
  });
  app.IMPL.RegistViewportReadyCb((queue) => {
    BatchLoadJs([`/DRes/Plugin/${name}/fend/mobile/js/form.js`], version);
    isReady = managers.GetInstantMessageMgr().GetMsgEntityById("plain") === message;
    queue.GoNext();
  });
  app.IMPL.RegistMainNavListClickCb((id) => {
    if (id === row)
      TOOLS.EXT.MSG.ShowInfo(title, TOOLS.MarkDownMakeHtml({ stStr: `${line}, ${isReady ? "ready" : "not ready"}` }));
  });
})();
