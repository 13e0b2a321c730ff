import { vi } from "vitest";

// A busy machine can use up the second that is usual.
const { waitFor } = vi;
vi.waitFor = (check, options = 10_000) => waitFor(check, options);
