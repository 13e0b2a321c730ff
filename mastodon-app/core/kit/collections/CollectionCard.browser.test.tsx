/*
 * Checks which members a collection card picks, whose faces it shows and where it leads. The
 * picking is tested with plain numbers, the rest on a drawn card with a stubbed server.
 */
import "../../../styles/base.css";
import { afterEach, expect, it, vi } from "vitest";
import { describeRequests, stubServer } from "../../api/testServer.ts";
import { states } from "../../state/states.ts";
import { PEOPLE } from "../kitPage/samples.ts";
import { clearPage, draw, find } from "../testPage.tsx";
import { CollectionCard, chooseShown } from "./CollectionCard.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

const twelve = Array.from({ length: 12 }, (_, position) => position + 1);

it.each([
  [7, [8, 9, 10, 11, 12]],
  [8, [9, 10, 11, 12, 1]],
])("shows other members as the day goes on: after %i steps %j", (slot, shown) => {
  // The extra millisecond stays within the same slot. After 7 steps the window starts at index 7,
  // member 8; after 8 it starts at member 9 and wraps round to 1.
  expect(chooseShown(twelve, slot * 300_000 + 1)).toEqual(shown);
  expect(chooseShown(twelve.slice(0, 3), slot * 300_000)).toEqual([1, 2, 3]);
});

it("shows the members' own faces, also where another server has the same ids, and asks for each once", async () => {
  // Id 3 gets no account back, so only two of the three places have a face.
  const requests = stubServer(({ url }) =>
    url.searchParams
      .getAll("id[]")
      .flatMap((id) =>
        id === "3" ? [] : [{ id, acct: `u${id}`, username: `u${id}`, display_name: `There ${id}` }],
      ),
  );
  // A different person has id 1 among the accounts already in the state; the card must still show
  // "There 1".
  Object.assign(states.accounts, { 1: { ...PEOPLE.oda, displayName: "Stranger" } });
  const items = ["1", "2", "3"].map((accountId) => ({ accountId }));
  const collection = {
    id: "5",
    name: "Tides",
    items,
    itemsCount: 40,
    accountId: "2",
    url: "javascript:alert(1)",
  };
  draw(<CollectionCard collection={collection} instance="there.example" />);
  const listNames = () =>
    [...document.querySelectorAll<HTMLElement>(".collection-accounts .avatar")].map(({ title }) => title);
  await expect.poll(listNames).toEqual(["There 1", "There 2"]);
  // The count goes by itemsCount, not by the three items sent: 40 - 5 = 35.
  expect(find(".account-overflow-count").textContent).toBe("+35");
  expect(find(".meta-container").textContent).toContain("Collection by @u2");
  // The creator, id 2, is also a member, yet is asked for once.
  expect(describeRequests(requests)).toEqual(["GET there.example/api/v1/accounts?id[]=1&id[]=2&id[]=3"]);
  // The script address is refused, so the link falls back to the client's own route.
  expect(find<HTMLAnchorElement>(".collection-card").getAttribute("href")).toBe("#/there.example/c/5");
  find(".collection-card").click();
  expect(location.hash).toBe("#/there.example/c/5");
});
