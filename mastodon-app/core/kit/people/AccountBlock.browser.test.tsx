import "../../../styles/base.css";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { describeRequests, stubServer, type TestRequest } from "../../api/testServer.ts";
import { createAccount } from "../../storage/testStorage.ts";
import { PEOPLE } from "../kitPage/samples.ts";
import { clearPage, draw, find } from "../testPage.tsx";
import { AccountBlock } from "./AccountBlock.tsx";
import { fetchRelationships, getFamiliarFollowers } from "./relationships.ts";

let requests: TestRequest[];

beforeEach(() => {
  localStorage.setItem("accounts", JSON.stringify([createAccount("100", "lantern.example")]));
  sessionStorage.setItem("currentAccount", "100");
  requests = stubServer(({ url }) => {
    const ids = url.searchParams.getAll("id[]");
    if (url.pathname.endsWith("relationships")) return ids.map((id) => ({ id, followed_by: true }));
    return ids.map((id) => ({
      id,
      accounts: [{ id: "9", acct: "ben", display_name: "Ben", avatar_static: "" }],
    }));
  });
});

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  localStorage.clear();
  sessionStorage.clear();
});

it("tells strangers apart by whom one knows among their followers, asked for once", async () => {
  const { ilse, leaf } = PEOPLE;
  draw(
    <>
      <AccountBlock account={ilse} instance="lantern.example" showStats />
      <AccountBlock account={{ ...leaf, id: "100" }} instance="lantern.example" showStats />
      <AccountBlock account={{ ...leaf, id: "8" }} instance="elsewhere.example" showStats />
      <AccountBlock
        account={{ ...leaf, id: "9" }}
        instance="lantern.example"
        showStats
        relationship={undefined}
      />
    </>,
  );
  await expect.poll(() => document.querySelector<HTMLElement>(".avatars .avatar")?.title).toBe("Ben @ben");
  draw(<AccountBlock account={{ ...ilse }} instance="lantern.example" showStats />);
  await expect.poll(() => document.querySelectorAll(".avatars .avatar").length).toBe(1);
  expect(describeRequests(requests)).toEqual([
    "GET lantern.example/api/v1/accounts/familiar_followers?id[]=2",
  ]);
});

it("draws the others of a list when one of them is damaged", async () => {
  const report = vi.spyOn(console, "error").mockImplementation(() => {});
  const damaged = { ...PEOPLE.leaf, id: "7", acct: undefined as unknown as string };
  draw(
    <>
      <AccountBlock account={damaged} />
      <AccountBlock account={PEOPLE.ilse} />
    </>,
  );
  await expect.poll(() => document.body.textContent).toContain("Unable to load account.");
  expect(document.body.textContent).toContain(PEOPLE.ilse.acct);
  report.mockRestore();
});

it.each([
  ["is left to the browser", undefined, false],
  ["belongs to the button that the row is part of", () => {}, true],
])("a press with Ctrl %s", (_what, onClick, expected) => {
  draw(<AccountBlock account={PEOPLE.ilse} instance="lantern.example" onClick={onClick} />);
  let isAnswered: boolean | undefined;
  const note = (event: Event) => {
    isAnswered = event.defaultPrevented;
    event.preventDefault();
  };
  document.body.addEventListener("click", note, { once: true });
  const press = new MouseEvent("click", { bubbles: true, cancelable: true, ctrlKey: true });
  find(".account-block b").dispatchEvent(press);
  expect(isAnswered).toBe(expected);
});

it("asks for a long list of people in few requests", async () => {
  const ids = Array.from({ length: 50 }, (_, index) => `row-${index}`);
  const answers = await Promise.all(ids.map((id) => getFamiliarFollowers(id)));
  expect(answers.map(([answer]) => answer?.id)).toEqual(ids);
  expect(requests).toHaveLength(2);
  expect(Object.keys((await fetchRelationships(ids.map((id) => ({ id })))) ?? {})).toEqual(ids);
  expect(requests).toHaveLength(4);
});

it("shows whose handle it is, and the text of a verified link without a link in the row", () => {
  draw(<AccountBlock account={PEOPLE.oda} instance="tidepool.example" showStats />);
  const row = find<HTMLAnchorElement>("a.account-block");
  expect([row.title, row.querySelector(".account-block-acct")?.textContent]).toEqual(
    Array(2).fill("oda@tidepool.example"),
  );
  expect(row.textContent).toContain("2.4K followers");
  expect(row.textContent).toContain("tidepool.example/tables");
  expect(row.querySelector("a")).toBeNull();
});

it("asks for relationships in one request, and for none that is known or one's own", async () => {
  const accounts = ["100", "1", "2", "2", "3"].map((id) => ({ id }));
  expect(await fetchRelationships(accounts, { 1: {} })).toMatchObject({
    2: { followedBy: true },
    3: { id: "3" },
  });
  expect(await fetchRelationships([{ id: "100" }])).toBeNull();
  expect(await fetchRelationships([])).toBeUndefined();
  expect(describeRequests(requests)).toEqual([
    "GET lantern.example/api/v1/accounts/relationships?id[]=2&id[]=3",
  ]);
});
