import { attachmentUrl } from "../app/address.ts";
import { models } from "../app/models.ts";

/** A user's portrait, or the first letter of the name on a colour of its own. */
export function avatarOf(userId: number) {
  const users = models().GetUserMgr();
  const portrait = users.GetUserPortraitById(userId);
  const { stBgColor, stNameFirstChar } = users.GetUserNameWithBg(userId);
  return { src: portrait && attachmentUrl(portrait), colour: stBgColor, letter: stNameFirstChar };
}
