import { showException } from "../../app/boxes.ts";
import { screens } from "../../app/screens.ts";
import { wish } from "../../ui/wish.ts";

/** For views whose script comes with the first tap: they open only for who still waits. */
export async function openLate<T>(loading: Promise<T>, open: (loaded: T) => void): Promise<void> {
  const isWanted = wish();
  screens.loadMask.Show(isWanted);
  try {
    const loaded = await loading;
    if (isWanted()) open(loaded);
  } catch (error) {
    showException("Unable to accomplish the specified operation", error);
  } finally {
    screens.loadMask.Hide(isWanted);
  }
}
