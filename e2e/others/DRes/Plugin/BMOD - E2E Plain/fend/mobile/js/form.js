// A request type that comes after the main list.
g_rootApiNexus.PostCall("Base", {
  type: QXMS.BASE_WFS_MSGDISP.WFSADDWFTFORMDEF,
  options: { bInnerExt: true, nWft: 77777 },
  callback() {},
});
