import { leaveBy, screens } from "../../app/screens.ts";
import { underWay } from "../../app/under-way.ts";

/** Ends the page when what is on its way has arrived: otherwise nobody could tell whether it was sent. */
export async function restart(go: () => void): Promise<void> {
  if (!underWay.isEmpty) screens.loadMask.Show();
  await underWay.settled(30_000);
  leaveBy(go);
}
