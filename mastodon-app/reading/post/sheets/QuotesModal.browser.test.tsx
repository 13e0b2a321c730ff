/*
 * Draws the quotes sheet against a stubbed server and checks that the Link header, not the number
 * of posts, decides whether there is more to load.
 */
import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { stubServer } from "../../../core/api/testServer.ts";
import { clearPage, draw } from "../../../core/kit/testPage.tsx";
import { createAccount } from "../../../core/storage/testStorage.ts";
import { QuotesModal } from "./QuotesModal.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("goes on behind a page from which the server has left some quotes out", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const account = { id: "2", acct: "ann", username: "ann" };
  const createQuote = (id: string) => ({ id, account, content: id, visibility: "public" });
  stubServer(({ url }) => {
    // The first request has no max_id and gets one quote, far fewer than the sheet's limit of 20,
    // with a next link. The second gets no such link, which ends the list.
    if (url.searchParams.has("max_id")) return [createQuote("second")];
    const Link = '<https://a.example/?max_id=1>; rel="next"';
    return Response.json([createQuote("first")], { headers: { Link } });
  });
  draw(<QuotesModal statusId="9" instance="a.example" />);
  const findMore = () =>
    [...document.querySelectorAll("button")].find((button) => button.textContent === "Show more…");
  // The answer arrives after drawing, so the button has to be waited for.
  await expect.poll(findMore).toBeDefined();
  act(() => findMore()?.click());
  await expect.poll(() => document.body.textContent).toMatch(/first.*second.*The end\./);
});
