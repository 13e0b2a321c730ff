/*
 * Tests the order in which trust checks may end. Each check is a promise that the test settles by
 * hand, so that an older run can end after a newer one.
 */
import { expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { useTrustedRecords } from "./useTrustedRecords.ts";

test("nothing is said before the first check has ended, and an older one that ends late brings nobody back", async () => {
  const answers = new Map<string, PromiseWithResolvers<boolean>[]>();
  const { wrapper } = createTestProviders({
    getMinTrustScore: () => 60,
    meetsMinTrustScore(pubkey) {
      const answer = Promise.withResolvers<boolean>();
      answers.set(pubkey, [...(answers.get(pubkey) ?? []), answer]);
      return answer.promise;
    },
  });
  // `run` counts the checks of one person, not those of the list: "old" is asked in both runs and
  // has 0 and 1, "new" only in the second and has 0.
  const answer = (pubkey: string, run: number, isTrusted: boolean) =>
    answers.get(pubkey)?.[run]?.resolve(isTrusted);
  const first = () => [{ pubkey: "old", created_at: 1 }];
  const second = () => [...first(), { pubkey: "new", created_at: 2 }];

  const { result, rerender } = await renderHook((read: typeof first = first) => useTrustedRecords(read), {
    wrapper,
    initialProps: first,
  });
  expect(result.current).toBeUndefined();
  await rerender(second);
  answer("old", 1, true);
  answer("new", 0, true);
  await vi.waitFor(() => expect(result.current?.map(({ pubkey }) => pubkey)).toEqual(["new", "old"]));
  // Ends the first run last, with a refusal. The pause gives a wrong update time to show before
  // the length is checked.
  answer("old", 0, false);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(result.current).toHaveLength(2);
});
