import { attachmentUrl } from "../app/address.ts";
import { models } from "../app/models.ts";

/** Returns a user's portrait, and the coloured letter that shows when there is none. */
export function avatarOf(userId: number) {
  const users = models().GetUserMgr();
  const portrait = users.GetUserPortraitById(userId);
  const { stBgColor, stNameFirstChar } = users.GetUserNameWithBg(userId);
  return { src: portrait && attachmentUrl(portrait), colour: stBgColor, letter: stNameFirstChar };
}
