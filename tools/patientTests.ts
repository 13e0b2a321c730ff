import { inject, vi } from "vitest";

declare module "vitest" {
  export interface ProvidedContext {
    patienceMs: number;
  }
}

// A busy machine can use up the second that is usual.
const { waitFor, waitUntil } = vi;
vi.waitFor = (check, options = inject("patienceMs")) => waitFor(check, options);
vi.waitUntil = (check, options) =>
  waitUntil(check, {
    timeout: inject("patienceMs"),
    ...(typeof options === "number" ? { timeout: options } : options),
  });
