import { inFlight } from "../../app/in-flight.ts";
import { leavePage } from "../../app/leave-page.ts";
import { screens } from "../../app/screens.ts";

/** Ends the page when what is on its way has arrived: otherwise nobody could tell whether it was sent. */
export async function leavePageWhenSent(go: () => void): Promise<void> {
  if (!inFlight.isEmpty) screens.loadMask.Show();
  await inFlight.whenDone(30_000);
  leavePage(go);
}
