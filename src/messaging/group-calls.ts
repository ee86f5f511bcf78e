import { dword, qword, text } from "../core/record.ts";
import { Service } from "../model/service.ts";

const groupIdColumn = qword("GID");
const memberColumns = { stGID: groupIdColumn, stMembers: text("Members") };

/** Requests that change groups. */
export class GroupRequests extends Service {
  apiPath = "/KVB/GEN/IM"; // of the requests on the server
  /** The server creates only one group per token, so the request can be repeated. */
  createGroup = this.defineRequest(
    "POST Create",
    { stMembers: text("Members"), stToken: text("Token") },
    { stGID: groupIdColumn },
  );
  addMembers = this.defineRequest("PUT AddMembers", memberColumns);
  /** With only the user's own id, the user leaves the group. */
  removeMembers = this.defineRequest("PUT RemoveMembers", memberColumns);
  renameGroup = this.defineRequest("PUT Rename", { stGID: groupIdColumn, stName: text("Name") });
  changeLeader = this.defineRequest("PUT ChangeLeader", { stGID: groupIdColumn, nId: dword("ID") });
}
