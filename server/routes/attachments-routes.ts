/** Routes for downloading files and changing one's portrait. */
import type { Routes } from "../routes.ts";
import { Refusal } from "../routes.ts";
import { serveAttachment, storeUpload } from "../uploads.ts";

const allowEverybody = () => true;

export default function createAttachmentRoutes(): Routes {
  return {
    "GET /KVB/GEN/ATT/Retrive": serveAttachment,
    "POST /KVB/LCore/User/ResetPortrait": (call) => {
      // The upload must name the caller's own id as `uid`. A missing `uid` is refused too, since
      // `get` then returns null, which never equals the text of an id.
      if (call.query.get("uid") !== String(call.user.id)) throw new Refusal("err.websvo.no_right", "", 403);
      return storeUpload(call, allowEverybody, ([id]) => {
        call.user.portraitFileId = id;
      });
    },
  };
}
