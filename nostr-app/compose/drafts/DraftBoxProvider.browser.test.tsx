import { flushSync } from "react-dom";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { clientService, indexedDbService } from "../../services/singletons.ts";
import { DraftBoxProvider } from "./DraftBoxProvider.tsx";
import { postDraftService } from "./postDraftService.ts";

afterEach(() => void vi.restoreAllMocks());

/** An earlier page has begun to send it. */
const storePending = (writer: ReturnType<typeof createPerson>, id: string) =>
  indexedDbService.putPostDraft({
    id,
    pubkey: writer.pubkey,
    status: "pending",
    createdAt: 0,
    updatedAt: 0,
    signedEvent: writer.sign({ content: id }),
    targetRelays: ["wss://harbour.example/"],
  });

test("that posts have failed is said to their writer, until it is closed or they are gone", async () => {
  const juno = createPerson();
  const publishEvent = vi.spyOn(clientService, "publishEvent").mockRejectedValue(new Error("No line"));
  const showError = vi
    .spyOn(toast, "error")
    .mockImplementation(() => `notice ${showError.mock.calls.length}`);
  const dismiss = vi.spyOn(toast, "dismiss").mockReturnValue();
  for (const id of ["soup", "bread"]) await storePending(juno, id);
  const { wrapper, page } = createTestProviders();
  const logIn = (pubkey: string | null) => flushSync(() => page.logIn({ pubkey }));
  await render(<DraftBoxProvider>{null}</DraftBoxProvider>, { wrapper });
  logIn(juno.pubkey);
  await expect.poll(() => postDraftService.countByStatus(juno.pubkey).failed).toBe(2);
  expect(publishEvent).toHaveBeenCalledTimes(2);
  // One notice for both.
  await expect.poll(() => showError.mock.calls.length).toBe(1);

  logIn(createPerson().pubkey);
  await expect.poll(() => dismiss.mock.calls).toEqual([["notice 1"]]);
  logIn(juno.pubkey);
  await expect.poll(() => showError.mock.calls.length).toBe(2);
  const [latest] = postDraftService.list(juno.pubkey);
  await postDraftService.delete(latest?.id ?? "");
  await expect.poll(() => dismiss.mock.lastCall).toEqual(["notice 2"]);

  logIn(null);
  logIn(juno.pubkey);
  await expect.poll(() => showError.mock.calls.length).toBe(3);
  showError.mock.lastCall?.[1]?.onDismiss?.({ id: "notice 3" });
  await expect
    .poll(async () => postDraftService.list(juno.pubkey)[0])
    .toMatchObject({ isFailureKnown: true });
  logIn(null);
  logIn(juno.pubkey);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(showError).toHaveBeenCalledTimes(3);
});

test("that a post has failed is said to its writer, though another account was chosen meanwhile", async () => {
  const juno = createPerson();
  const publishEvent = vi.spyOn(clientService, "publishEvent").mockRejectedValueOnce(new Error("No line"));
  const showError = vi.spyOn(toast, "error").mockReturnValue("notice");
  const sending = vi.spyOn(toast, "loading").mockReturnValue("notice");
  const dismiss = vi.spyOn(toast, "dismiss").mockReturnValue();
  await storePending(juno, "cake");
  // This page may have read the queue already.
  await postDraftService.getState("cake");
  const { wrapper, page } = createTestProviders();
  await render(<DraftBoxProvider>{null}</DraftBoxProvider>, { wrapper });
  flushSync(() => page.logIn({ pubkey: juno.pubkey }));
  await expect.poll(() => showError.mock.calls.length).toBe(1);
  const answer = Promise.withResolvers<never>();
  publishEvent.mockReturnValue(answer.promise);
  await postDraftService.retry("cake");
  await expect.poll(() => [sending.mock.calls.length, publishEvent.mock.calls.length]).toEqual([1, 2]);

  flushSync(() => page.logIn({ pubkey: createPerson().pubkey }));
  answer.reject(new Error("No line"));
  await expect.poll(() => dismiss.mock.calls).toEqual([["notice"]]);
  expect(showError).toHaveBeenCalledOnce();
  flushSync(() => page.logIn({ pubkey: juno.pubkey }));
  await expect.poll(() => showError.mock.calls.length).toBe(2);
});
