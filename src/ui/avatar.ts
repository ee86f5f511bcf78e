import { attachmentUrl } from "../app/address.ts";
import { models } from "../app/models.ts";

/** Returns a user's portrait, and the coloured letter that shows when there is none. */
export function avatarOf(userId: number) {
  const userMgr = models().GetUserMgr();
  const portraitId = userMgr.GetUserPortraitById(userId);
  const { stBgColor, stNameFirstChar } = userMgr.GetUserNameWithBg(userId);
  return { src: portraitId && attachmentUrl(portraitId), colour: stBgColor, letter: stNameFirstChar };
}
