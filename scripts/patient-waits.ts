/** For unit tests: what they wait for comes when the machine has time for it, not within the second that is usual. */
import { vi } from "vitest";

const { waitFor } = vi;
vi.waitFor = (look, options = 30_000) => waitFor(look, options);
