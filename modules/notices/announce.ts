import { lpk, models, NotificationType, PlaySound, phone, raiseNotification } from "#client";
import { type CConfig, OmitStr } from "#records";

/** Tells a phone's user of a new notice; a browser has no notifications. */
export async function announce(notice: CConfig): Promise<void> {
  if (!phone()) return;
  const [Title, author] = [notice.ReadString("", "Title"), notice.ReadDWord("", "Author")];
  const users = models().GetUserMgr();
  const User = users.GetUserNameById(author) || (await users.fetchName(author));
  const text = OmitStr(lpk("gen_ipub.notify.{Title} Published by {User}", { Title, User }), 80);
  raiseNotification(NotificationType.INFOPUB, "", () => text, notice.ReadQWord("", "ID"));
  PlaySound();
}
