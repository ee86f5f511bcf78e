import { attachmentUrl } from "../app/address.ts";
import { models } from "../app/models.ts";

/** Returns a user's portrait, and the coloured letter that shows when there is none. */
export function avatarOf(userId: number) {
  const userMgr = models().GetUserMgr();
  const portraitId = userMgr.getPortraitId(userId);
  const { stBgColor, stNameFirstChar } = userMgr.getInitialAndColour(userId);
  return { src: portraitId && attachmentUrl(portraitId), colour: stBgColor, letter: stNameFirstChar };
}
