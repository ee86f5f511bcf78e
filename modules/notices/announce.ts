import { lpk, models, NotificationType, PlaySound, phone, raiseNotification } from "#client";
import { type CConfig, OmitStr } from "#records";

/** Tells a phone's user of a new notice; a browser has no notifications. */
export function announce(notice: CConfig): void {
  if (!phone()) return;
  const text = async () => {
    const Title = notice.ReadString("", "Title");
    const User = await models().GetUserMgr().fetchName(notice.ReadDWord("", "Author"));
    return OmitStr(lpk("gen_ipub.notify.{Title} Published by {User}", { Title, User }), 80);
  };
  raiseNotification(NotificationType.INFOPUB, "", text, notice.ReadQWord("", "ID"));
  PlaySound();
}
