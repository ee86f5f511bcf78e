import { workInFlight } from "../../app/in-flight.ts";
import { leavePage } from "../../app/leave-page.ts";
import { pageUi } from "../../app/page-ui.ts";

/** Waits for pending requests before the page ends. If they were aborted, the user wouldn't know whether they succeeded. */
export async function leavePageWhenSent(navigate: () => void): Promise<void> {
  if (!workInFlight.isEmpty) pageUi.loadMask.Show();
  await workInFlight.waitUntilDone(30_000);
  leavePage(navigate);
}
