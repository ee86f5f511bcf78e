/** When the session ends, what was being typed waits in the tab and is there again after the next login. */
import { forgetInput, keptInput } from "../../app/kept-input.ts";
import { models } from "../../app/models.ts";
import { screens } from "../../app/screens.ts";
import { bringBackReplies } from "../../discussion/begun-replies.ts";
import type { Draft } from "../../messaging/talk.ts";
import type { KeptRequest } from "../../workflow/panel/kept-request.ts";
import type { MainApp } from "./main-app.ts";

interface Kept {
  request: KeptRequest[] | null;
  message: Draft | null;
  /** They wait for whoever opens their records. */
  replies?: Record<string, string>;
}

export function keepWhenSessionEnds(app: MainApp): void {
  let hasEnded = false;
  screens.sessionEnded = () => {
    // every request that was on its way ends here: the first one counts
    if (hasEnded) return;
    hasEnded = true;
    app.keepInput();
    screens.goToLogin();
  };
}

/** Once requests and their types are there. What the server doesn't take yet goes on waiting. */
export async function bringBackInput(app: MainApp): Promise<void> {
  const user = models().GetAppMgr().GetLoginUserId();
  const kept = keptInput(user) as Kept | null;
  if (!kept) return;
  const { request, message, replies = {} } = kept;
  bringBackReplies(replies);
  if (message) await bringBackMessage(app, message);
  const back: unknown[] = [];
  for (const one of request ?? []) back.push(await app.pnlWorkFlow?.bringBack(one));
  if (back.every(Boolean)) forgetInput();
}

async function bringBackMessage(app: MainApp, { to, text }: Draft): Promise<void> {
  const { panel } = await app.AdvanceLoadMsgPnl();
  await panel.writeTo(to);
  if (panel.talk.conJId === to) panel.talk.state.typed = text;
}
