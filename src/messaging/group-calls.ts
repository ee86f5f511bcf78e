import { dword, qword, text } from "../core/record.ts";
import { Service } from "../model/service.ts";

const stGID = qword("GID");
const members = { stGID, stMembers: text("Members") };

/** What changes groups on the server. */
export class GroupCalls extends Service {
  path = "/KVB/GEN/IM";
  /** With the token of an earlier try it is the same group. */
  create = this.request("POST Create", { stMembers: text("Members"), stToken: text("Token") }, { stGID });
  addMembers = this.request("PUT AddMembers", members);
  /** With the user's own id alone, the user leaves. */
  removeMembers = this.request("PUT RemoveMembers", members);
  rename = this.request("PUT Rename", { stGID, stName: text("Name") });
  changeLeader = this.request("PUT ChangeLeader", { stGID, nId: dword("ID") });
}
