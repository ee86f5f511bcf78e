import { dword, qword, text } from "../core/record.ts";
import { Service } from "../model/service.ts";

const stGID = qword("GID");
const members = { stGID, stMembers: text("Members") };

/** Requests that change groups. */
export class GroupCalls extends Service {
  path = "/KVB/GEN/IM";
  /** The server creates only one group per token, so the request can be repeated. */
  create = this.request("POST Create", { stMembers: text("Members"), stToken: text("Token") }, { stGID });
  addMembers = this.request("PUT AddMembers", members);
  /** With only the user's own id, the user leaves the group. */
  removeMembers = this.request("PUT RemoveMembers", members);
  rename = this.request("PUT Rename", { stGID, stName: text("Name") });
  changeLeader = this.request("PUT ChangeLeader", { stGID, nId: dword("ID") });
}
