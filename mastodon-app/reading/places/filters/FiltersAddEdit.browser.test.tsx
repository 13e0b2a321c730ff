import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { stubServer, type TestRequest } from "../../../core/api/testServer.ts";
import { ModalSheet } from "../../../core/kit/sheets/ModalSheet.tsx";
import { clearPage, draw, endPage, find } from "../../../core/kit/testPage.tsx";
import { createAccount } from "../../../core/storage/testStorage.ts";
import { FiltersAddEdit } from "./FiltersAddEdit.tsx";
import { FiltersPage } from "./FiltersPage.tsx";
import type { Filter } from "./filterRequest.ts";

const FILTER = {
  id: "4",
  title: "Sport",
  context: ["home"],
  expiresAt: new Date(Date.now() + 5_400_000).toISOString(),
  filterAction: "hide",
  keywords: [{ id: "7", keyword: "goal", wholeWord: true }],
} as unknown as Filter;

let requests: TestRequest[];

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const { expiresAt, filterAction, ...rest } = FILTER;
  requests = stubServer(() => ({ ...rest, expires_at: expiresAt, filter_action: filterAction }));
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("saves a filter as it was, its expiry included, when nothing is changed", async () => {
  draw(<FiltersAddEdit filter={FILTER} listed={[FILTER]} onClose={() => {}} />);
  await act(async () => find('button[type="submit"]').click());
  await vi.waitFor(() => expect(requests).toHaveLength(2));
  expect(requests[1]?.body).toMatchObject({ title: "Sport", context: ["home"], filter_action: "hide" });
  expect(requests[1]?.body).toHaveProperty("expires_in", expect.closeTo(5400, -1));
});

it("the words that were typed are there again when a phone has ended the page", async () => {
  const open = () =>
    draw(
      <ModalSheet>
        <FiltersAddEdit filter={FILTER} listed={[FILTER]} onClose={() => {}} />
      </ModalSheet>,
    );
  const getWords = () =>
    [...document.querySelectorAll<HTMLInputElement>(".filter-rows [type=text]")].map(({ value }) => value);
  open();
  await userEvent.fill(find(".filter-rows input"), "goals");
  for (const word of ["match", "derby"]) {
    await act(async () => find(".filter-form footer .btn").click());
    await userEvent.fill(find(".filter-rows li:last-child input"), word);
  }
  endPage();
  open();
  await expect.poll(getWords).toEqual(["goals", "match", "derby"]);
  await act(async () => find('button[type="submit"]').click());
  await vi.waitFor(() => expect(requests).toHaveLength(2));
  const words = [{ id: "7", keyword: "goals" }, { keyword: "match" }, { keyword: "derby" }];
  expect(requests[1]?.body).toMatchObject({ keywords_attributes: words });
});

it("a Japanese keyword is looked for inside sentences, unless the user wants it otherwise", async () => {
  draw(<FiltersAddEdit filter={FILTER} listed={[FILTER]} onClose={() => {}} />);
  const type = async (word: string) => {
    await act(async () => find(".filter-form footer .btn").click());
    await userEvent.fill(find(".filter-rows li:last-child input"), word);
  };
  await type("映画");
  await type("野球");
  await userEvent.click(find(".filter-rows li:last-child [type=checkbox]"));
  await userEvent.type(find(".filter-rows li:last-child input"), "部");
  await type("film");
  await act(async () => find('button[type="submit"]').click());
  await vi.waitFor(() => expect(requests).toHaveLength(2));
  expect(requests[1]?.body).toMatchObject({
    keywords_attributes: [
      { keyword: "映画", whole_word: false },
      { keyword: "野球部", whole_word: true },
      { keyword: "film", whole_word: true },
    ],
  });
});

it("an answer that comes late brings the new filter, and leaves the next sheet alone", async () => {
  let release: ((answer: object) => void) | undefined;
  const list: object[] = [];
  stubServer(({ method }) =>
    method === "GET" ? list : new Promise<object>((resolve) => (release = resolve)),
  );
  const press = (selector: string) => act(async () => find(selector).click());
  const type = (text: string) => {
    find<HTMLInputElement>('input[name="title"]').value = text;
  };
  draw(<FiltersPage />);
  await press('.icon-btn:has([data-icon="plus"])');
  type("Sport");
  await press('button[type="submit"]');
  await vi.waitFor(() => expect(release).toBeDefined());
  await userEvent.keyboard("{Escape}");
  await press('.icon-btn:has([data-icon="plus"])');
  type("Weather");
  list.push({ ...FILTER, expires_at: null, keywords: [] });
  await act(async () => release?.({ id: "4" }));
  await vi.waitFor(() => expect(find(".filters-list").textContent).toContain("Sport"));
  expect(find<HTMLInputElement>('input[name="title"]').value).toBe("Weather");
});

it("a server without such filters doesn't pass for one where there are none yet", async () => {
  stubServer(() => null);
  draw(<FiltersPage />);
  await expect.poll(() => find("#filters-page").textContent).toContain("Your server can't do this.");
});
