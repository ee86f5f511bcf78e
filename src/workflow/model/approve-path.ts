/** Makes texts from the codes of approval steps: "D,12" is the head of department 12. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";

const approverCodesWithFixedName = ["M,1", "M,2", "M,3", "TM,1", "TM,2", "TM,3"];

/** Returns the name of a department, role or person. For example, "D" and "12" give the name of department 12. */
export function nameOfGroupRoleOrPerson(type: string, argument: string): string {
  if (argument === "") return "";
  if (["M", "TM", "O", "TO"].includes(type)) return argument;
  if (type === "D") return models().GetUserMgr().GetGroupNameById(argument);
  if (type === "C") return models().GetCostCenterMgr().GetNameById(Number(argument));
  if (["R", "GR", "TR", "P", "TP"].includes(type)) return models().GetRoleMgr().GetNameById(Number(argument));
  return type === "U" ? models().GetUserMgr().GetUserNameById(Number(argument)) : "";
}

/** Returns the text for a code. For example, "D,12" becomes "Department manager - Sales". */
export function describeApproverCode(code: string): string {
  if (code === "S,") return lpk("list.wfs.apvpath.type", null, 17); // "Specified by the Additional Options"
  const approverCodesAndNames = models().GetWFSMgr().getApproverCodesAndNames();
  const nameOfCode = (wanted: string): string => approverCodesAndNames.find(([known]) => known === wanted)?.[1] ?? "";
  if (approverCodesWithFixedName.includes(code)) return nameOfCode(code);
  const [typeCode = "", argumentCode = ""] = code.split(",");
  const [type, argument] = argumentCode === "" ? [code, ""] : [typeCode, argumentCode];
  const typeName = nameOfCode(type);
  const groupRoleOrPersonName = nameOfGroupRoleOrPerson(type, argument);
  return typeName !== "" && groupRoleOrPersonName !== "" ? `${typeName} - ${groupRoleOrPersonName}` : typeName;
}
