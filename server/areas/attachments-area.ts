/** Attachments by their id, and portraits. */
import type { Area } from "../area.ts";
import { Refusal } from "../area.ts";
import type { Company } from "../company.ts";
import { sendFile, takeUpload } from "../uploads.ts";

export default function attachmentsArea(company: Company): Area {
  return {
    "GET /KVB/GEN/ATT/Retrive": ({ query }) => sendFile(company, query),
    "POST /KVB/LCore/User/ResetPortrait": (call) => {
      if (call.query.get("uid") !== String(call.user.id)) throw new Refusal("err.websvo.no_right", "", 403);
      return takeUpload(call, ([id]) => {
        call.user.portrait = id;
      });
    },
  };
}
