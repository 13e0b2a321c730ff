/*
 * Walks the hash through two routed pages that print the name of their history entry, then goes
 * back step by step. It checks that a return finds the first name again, and that a post lying
 * over a page leaves that name alone.
 */
import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { Routes } from "../../core/kit/links/router.tsx";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { usePageBehindPost } from "../../core/start/usePageBehindPost.ts";
import { states } from "../../core/state/states.ts";
import { useHistoryKey } from "./useHistoryKey.ts";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  location.hash = "#/";
});

it.each(["a browser that names the entries of its history", "an older one"])(
  "Back finds what a page has kept, also behind a post that lies over it: %s",
  async (browser) => {
    // Stubbed before the first drawing, so that every name in this run is made without the
    // Navigation API.
    if (browser === "an older one") vi.stubGlobal("navigation", undefined);
    const Page = () => <p>{useHistoryKey()()}</p>;
    const routes = { "/b": () => <Page key="b" />, "/a/2": () => <Page key="a" /> };
    const Pages = () => <Routes location={usePageBehindPost()} routes={routes} />;
    draw(<Pages />);
    const getShown = () => document.querySelector("p")?.textContent;
    const goTo = async (path: string, shown = path) => {
      act(() => {
        location.hash = path;
      });
      await expect.poll(getShown).toContain(shown);
      return getShown();
    };
    const first = await goTo("/a/2");
    // As the links to posts do
    states.prevLocation = { pathname: "/a/2", search: "" };
    // The address is now the post's while the page drawn is still the one behind it, so the wait
    // is for that page's path.
    await goTo("/s/1", "/a/2");
    const other = await goTo("/b");
    // The same path in a new entry must not find what the first visit kept.
    expect(await goTo("/a/2")).not.toBe(first);
    for (const [hash, kept] of [
      ["#/b", other],
      ["#/s/1", first],
      ["#/a/2", first],
    ]) {
      history.back();
      await expect.poll(() => [location.hash, getShown()]).toEqual([hash, kept]);
    }
  },
);
