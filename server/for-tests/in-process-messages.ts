/** Runs the client's messaging without a page, as one person of the practice company. */

import { setMainPage } from "../../src/app/main-page.ts";
import { type Models, models, setModels } from "../../src/app/models.ts";
import { pageUi } from "../../src/app/page-ui.ts";
import { setPhone } from "../../src/app/phone.ts";
import { CInstantMessagerCtl } from "../../src/messaging/controller.ts";
import { CInstantMessageMgr } from "../../src/messaging/message-mgr.ts";
import { IMsgIFramePanel } from "../../src/messaging/panel.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { viewport } from "../../src/ui/viewport.ts";
import createMessageRoutes from "../routes/messages-routes.ts";
import { type InProcessServer, startInProcessServer } from "./in-process.ts";

export const [employee, manager, hr, admin] = [1, 2, 3, 4] as const;

export interface MessagingTestClient {
  server: InProcessServer;
  messageMgr: CInstantMessageMgr;
  controller: CInstantMessagerCtl;
  panel: IMsgIFramePanel;
  /** Texts of the message boxes so far. Each box is closed with "ok". */
  boxTexts: string[];
  /** Passes the server's new events to the client. */
  receiveEvents(): Promise<void>;
  /** Calls `run` as another user, on another device. */
  runAs<T>(userId: number, action: (messages: CInstantMessageMgr) => Promise<T>): Promise<T>;
}

/** Starts a client. With the server of an earlier client, this simulates a reload of the page. */
export async function startMessagingClient(
  userId: number = employee,
  server = startInProcessServer([createMessageRoutes]),
): Promise<MessagingTestClient> {
  Object.assign(server, { userId, session: "own" });
  // close the view that an earlier client has left open
  viewport.state.active = null;
  const messageMgr = new CInstantMessageMgr();
  setModels(Object.assign(new CModelMgr(), { GetInstantMessageMgr: () => messageMgr }));
  await models().getLoggedInUserMgr().loadLoggedInUser();
  await (models() as Models).BatchRetriveList();
  setPhone(null);
  setMainPage({ showMainList() {} } as never);
  const boxTexts: string[] = [];
  pageUi.showBox = ({ markup, done }) => {
    boxTexts.push(markup);
    done?.("ok");
  };
  const controller = new CInstantMessagerCtl(messageMgr);
  const panel = new IMsgIFramePanel(messageMgr, controller);
  controller.panel = panel;
  await panel.loadRecentConversations();
  viewport.show(panel);
  let lastEventNumber = server.events.latestNumber;
  const eventHandlers: Record<string, (event: (string | undefined)[]) => void> = {
    "IM.Msg": (event) => controller.onNewMessage(event),
    "IM.Read": (event) => controller.onReadOnOtherDevice(event),
    "IM.DstRead": (event) => controller.onReadByOthers(event),
  };
  return {
    server,
    messageMgr,
    controller,
    panel,
    boxTexts,
    async receiveEvents() {
      const newEvents = await server.events.waitForEvents(userId, lastEventNumber, 0, "own");
      lastEventNumber = newEvents.lastNumber;
      for (const { type, data, time } of newEvents.events) eventHandlers[type]?.(["", data, time]);
    },
    async runAs(otherUserId, action) {
      const originalSession = { userId: server.userId, session: server.session };
      Object.assign(server, { userId: otherUserId, session: `of ${otherUserId}` });
      try {
        return await action(new CInstantMessageMgr());
      } finally {
        Object.assign(server, originalSession);
      }
    },
  };
}
