/** The scheme of a request, as it was when the request was created. */
import { addAliases } from "../../core/aliases.ts";
import { CConfig } from "../../core/config.ts";
import type { FormContext } from "../forms/field.ts";

/**
 * Looks up arguments in an approval path. `name` is a step, a group of arguments, or a single argument; for the last one the
 * whole group that has it is returned.
 */
export function findApprovalStepArguments(path: CConfig, name: string): CConfig | null {
  for (const step of path.listSubkeyNames(false)) {
    const stepArguments = path.getSubkeyOrEmpty(`${step}\\Args`);
    if (step === name || stepArguments.IsValueExist("", name)) return stepArguments;
    if (stepArguments.IsSubkeyExist(name)) return stepArguments.ObtainSubkey(name);
  }
  return null;
}

export class RequestScheme {
  /** Has "CUST" and "Approver Path", among others. Formulas and scripts find it as `cfgWfs`. */
  readonly tree: CConfig;

  constructor(tree: CConfig) {
    this.tree = tree;
  }

  getApprovalStepArguments(name: string): CConfig | null {
    return findApprovalStepArguments(this.tree.getSubkeyOrEmpty("Approver Path"), name);
  }
}

addAliases(RequestScheme, {
  GetApArgsCfgByName: "getApprovalStepArguments",
});

/** The scheme of a request. A new request doesn't have one yet: then the chosen scheme is used. */
export function schemeOf({ isNew, options, request, models }: Omit<FormContext, "scheme">): RequestScheme {
  if (!isNew) return new RequestScheme(request.cfgScheme);
  const schemeTree = new CConfig();
  schemeTree.Replace("CUST", options);
  schemeTree.Replace("Approver Path", models.GetWFSMgr().getCurrentScheme()?.cfgAp ?? new CConfig());
  return new RequestScheme(schemeTree);
}
