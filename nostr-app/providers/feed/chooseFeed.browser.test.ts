import { expect, test, vi } from "vitest";
import { createPerson } from "../../services/client/testClient.ts";
import { indexedDbService } from "../../services/database/pageDatabase.ts";
import { clientService } from "../../services/singletons.ts";
import { chooseFeed } from "./chooseFeed.ts";

test("a chosen relay set opens without the browser's database, and no other one in its place", async () => {
  const { pubkey, sign } = createPerson();
  const tags = [
    ["d", "ports"],
    ["relay", "wss://port.example/"],
  ];
  vi.spyOn(indexedDbService, "getReplaceableEvent").mockResolvedValue(undefined);
  const ask = vi
    .spyOn(clientService, "fetchReplaceableEvent")
    .mockResolvedValueOnce(sign({ kind: 30002, tags }));
  const other = { id: "towns", name: "Towns", relayUrls: ["wss://town.example/"] };
  const choose = () => chooseFeed("relays", { activeRelaySetId: "ports" }, { pubkey, relaySets: [other] });
  expect(await choose()).toMatchObject({ relayUrls: ["wss://port.example/"] });
  // Once it is gone for good, the next one has to do.
  ask.mockResolvedValueOnce(null);
  expect(await choose()).toMatchObject({ relayUrls: other.relayUrls });
});
