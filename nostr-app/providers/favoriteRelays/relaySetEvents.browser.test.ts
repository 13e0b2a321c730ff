import { afterEach, expect, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { loadRelaySetEvents } from "./relaySetEvents.ts";

afterEach(() => void vi.restoreAllMocks());

test("a relay set that only a silent relay has is there once that one answers", async () => {
  const [empty, silent] = [getTestRelay("sets-empty"), getTestRelay("sets-silent")];
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue([empty.url]);
  clientService.setAllowInsecure(true);
  const { pubkey, sign } = createPerson();
  const set = sign({ kind: 30002, tags: [["d", "sea"]] });
  await silent.publish(set);
  await silent.behave({ refusesConnections: true });
  const onfound = vi.fn();
  const query = vi.spyOn(clientService, "query");
  const { signal } = new AbortController();
  const writeRelayUrls = [silent.url];
  const loading = loadRelaySetEvents({ pubkey, ids: ["sea"], writeRelayUrls, onfound, signal });
  await expect.poll(() => query.mock.settledResults[0]?.type).toBe("fulfilled");
  await silent.behave({ refusesConnections: false });
  await expect
    .poll(() => window.dispatchEvent(new Event("online")) && onfound.mock.lastCall?.[0], {
      interval: 1000,
    })
    .toEqual(set);
  await loading;
});
