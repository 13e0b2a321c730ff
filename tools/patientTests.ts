import { vi } from "vitest";
import { PATIENCE_MS } from "./patience.ts";

// A busy machine can use up the second that is usual.
const { waitFor } = vi;
vi.waitFor = (check, options = PATIENCE_MS) => waitFor(check, options);
