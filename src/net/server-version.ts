/** Any host of ours tells its version, also to who isn't logged in. */
import { GetXhrQueryString, place } from "../app/address.ts";
import { CConfig } from "../core/config.ts";
import { MIMETYPE } from "./content-types.ts";
import { type Reply, send } from "./transport.ts";

const mostRepeats = 5;
/** Over all hosts that the page asks. */
let repeats = 0;

/** One that is busy is asked again at once. */
export async function askVersion(
  host = place.serverBase,
  accept: string = MIMETYPE.INI,
  signal?: AbortSignal,
): Promise<Reply> {
  const url = `${host}/KVB/CLI/GetAppVersion${GetXhrQueryString()}`;
  const reply = await send({ method: "GET", url, headers: { Accept: accept }, signal });
  if (reply.status !== 600 || repeats >= mostRepeats) return reply;
  repeats += 1;
  return askVersion(host, accept, signal);
}

/** 0 when there is none; another program's answer may hold anything under this name. */
export function versionIn({ status, text }: Reply): number {
  const tree = new CConfig();
  if (status === 200) tree.OpenIni(text);
  const found = tree.ReadRawValue("", "Version");
  return typeof found === "number" ? found : 0;
}
