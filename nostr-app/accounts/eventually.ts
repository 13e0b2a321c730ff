import { vi } from "vitest";

/** Waits until a test's check holds, on a busy machine too. */
export const eventually = <Result>(check: () => Result) => vi.waitFor(check);
