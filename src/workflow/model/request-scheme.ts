/** The scheme under which a request is filed, as the request carries it. */
import { CConfig } from "../../core/config.ts";
import type { FormContext } from "../forms/field.ts";

/** What the approval path says under this name: a step, or what belongs to an argument, or the arguments that hold it. */
export function stepArguments(path: CConfig, name: string): CConfig | null {
  for (const step of path.GetAllSubkeys(false)) {
    const args = path.ObtainSubkeyIfExist(`${step}\\Args`);
    if (step === name || args.IsValueExist("", name)) return args;
    if (args.IsSubkeyExist(name)) return args.ObtainSubkey(name);
  }
  return null;
}

export class RequestScheme {
  /** "CUST", "Approver Path" and all else: what formulas and scripts know as `cfgWfs`. */
  readonly tree: CConfig;

  constructor(tree: CConfig) {
    this.tree = tree;
  }

  GetApArgsCfgByName(name: string): CConfig | null {
    return stepArguments(this.tree.ObtainSubkeyIfExist("Approver Path"), name);
  }
}

/** A request that the server does not have yet has no scheme of its own: it is the chosen one. */
export function schemeOf({ isNew, options, request, models }: Omit<FormContext, "scheme">): RequestScheme {
  if (!isNew) return new RequestScheme(request.cfgScheme);
  const tree = new CConfig();
  tree.Replace("CUST", options);
  tree.Replace("Approver Path", models.GetWFSMgr().GetCurWfs()?.cfgAp ?? new CConfig());
  return new RequestScheme(tree);
}
