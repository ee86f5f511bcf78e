import { defineView, offerQueryFields } from "#forms";
import { managers } from "./managers.ts";
import { CInfoPubModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { CInfoPubMgr } from "./notices.ts";
import { InfoPubIFramePanel } from "./panels/notices.ts";
import { noticeFields } from "./query-fields.ts";
import { CInfo, CPartInfo } from "./records.ts";

const notices = new CInfoPubMgr();
managers().mdlInfoPubMgr = notices;
offerQueryFields(notices, noticeFields);

const panel = new InfoPubIFramePanel();
defineView(module.name, {
  panel: () => panel,
  panelName: "iInfoPubPnl",
  globals: {
    app: { GetInfoPubPnl: () => panel },
    "QXMS.MODEL": { CInfoPubModelMgr },
    "QXMS.MODEL.IPUB": { CInfoPubMgr, CInfo, CPartInfo },
  },
});
