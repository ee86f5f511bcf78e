/** Routes for downloading files and changing one's portrait. */
import type { Area } from "../area.ts";
import { Refusal } from "../area.ts";
import { sendFile, takeUpload } from "../uploads.ts";

/**
 * Passed as the rule on who may read the file: it accepts every user.
 */
const allowEverybody = () => true;

export default function attachmentsArea(): Area {
  return {
    "GET /KVB/GEN/ATT/Retrive": sendFile,
    "POST /KVB/LCore/User/ResetPortrait": (call) => {
      // Both ids are compared as text, so a missing uid is refused as well as another user's.
      if (call.query.get("uid") !== String(call.user.id)) throw new Refusal("err.websvo.no_right", "", 403);
      return takeUpload(call, allowEverybody, ([id]) => {
        call.user.portrait = id;
      });
    },
  };
}
