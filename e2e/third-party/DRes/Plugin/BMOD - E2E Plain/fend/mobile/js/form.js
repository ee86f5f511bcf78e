// Registers a request type after the main list has loaded.
g_rootApiNexus.PostCall("Base", {
  type: QXMS.BASE_WFS_MSGDISP.WFSADDWFTFORMDEF,
  options: { bInnerExt: true, nWft: 77777 },
  callback() {},
});
