/*
 * Sets up the notices view when it is loaded. One manager is stored in the model and given the
 * query fields; one panel is created, and both the view definition and the global `GetInfoPubPnl`
 * return that same object.
 */
import { defineView, offerQueryFields } from "#forms";
import { noticeModel } from "./managers.ts";
import { CInfoPubModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { CInfoPubMgr } from "./notices.ts";
import { NoticesPanel } from "./panels/notices.ts";
import { noticeQueryFields } from "./query-fields.ts";
import { CInfo, CPartInfo } from "./records.ts";

const noticeMgr = new CInfoPubMgr();
noticeModel().noticeMgr = noticeMgr;
offerQueryFields(noticeMgr, noticeQueryFields);

const noticesPanel = new NoticesPanel();
defineView(module.name, {
  panel: () => noticesPanel,
  panelName: "iInfoPubPnl",
  globals: {
    app: { GetInfoPubPnl: () => noticesPanel },
    "QXMS.MODEL": { CInfoPubModelMgr },
    "QXMS.MODEL.IPUB": { CInfoPubMgr, CInfo, CPartInfo },
  },
});
