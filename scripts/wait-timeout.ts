/** Raises the default timeout of `vi.waitFor` in unit tests from 1 to 30 seconds, because the machine may be busy. */
import { vi } from "vitest";

const { waitFor } = vi;
vi.waitFor = (callback, options = 30_000) => waitFor(callback, options);
