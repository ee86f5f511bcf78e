import { leaveBy, screens } from "../../app/screens.ts";
import { inFlight } from "../../app/in-flight.ts";

/** Ends the page when what is on its way has arrived: otherwise nobody could tell whether it was sent. */
export async function restart(go: () => void): Promise<void> {
  if (!inFlight.isEmpty) screens.loadMask.Show();
  await inFlight.whenDone(30_000);
  leaveBy(go);
}
