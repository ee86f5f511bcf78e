/*
 * Announces a notice in the phone app with a notification and a sound. The text comes from an
 * async function handed to `raiseNotification`, because the author's name has to be fetched before
 * title and name can be joined.
 */
import { lpk, models, NotificationType, PlaySound, phone, raiseNotification } from "#client";
import { type CConfig, truncateText } from "#records";

/** Shows a notification in the phone app; browsers have none. */
export function notifyAboutNotice(notice: CConfig): void {
  if (!phone()) return;
  const makeNotificationText = async () => {
    const noticeTitle = notice.ReadString("", "Title");
    const authorName = await models().GetUserMgr().fetchName(notice.ReadDWord("", "Author"));
    return truncateText(
      lpk("gen_ipub.notify.{Title} Published by {User}", { Title: noticeTitle, User: authorName }),
      80,
    );
  };
  raiseNotification(NotificationType.INFOPUB, "", makeNotificationText, notice.ReadQWord("", "ID"));
  PlaySound();
}
