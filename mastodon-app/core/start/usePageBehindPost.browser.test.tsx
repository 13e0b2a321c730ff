import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { Link } from "../kit/links/Link.tsx";
import { clearPage, draw, find } from "../kit/testPage.tsx";
import { usePageBehindPost } from "./usePageBehindPost.ts";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  location.hash = "#/";
});

it.each(["a browser that names the entries of its history", "an older one"])(
  "Back to a post finds it over the page that it was opened from: %s",
  async (browser) => {
    if (browser === "an older one") vi.stubGlobal("navigation", undefined);
    const Page = () => (
      <>
        <p>{usePageBehindPost().pathname}</p>
        {["/l", "/s/1", "/a/2", "/f"].map((path) => (
          <Link key={path} to={path}>
            {path}
          </Link>
        ))}
      </>
    );
    location.hash = "#/l";
    draw(<Page />);
    const getPage = () => find("p").textContent;
    const follow = async (path: string, expected = path) => {
      act(() => find(`a[href="#${path}"]`).click());
      await expect.poll(() => [location.hash, getPage()]).toEqual([`#${path}`, expected]);
    };
    await expect.poll(getPage).toBe("/l");
    await follow("/s/1", "/l");
    await follow("/a/2");
    await follow("/f");
    history.back();
    await expect.poll(getPage).toBe("/a/2");
    history.back();
    await expect.poll(() => [location.hash, getPage()]).toEqual(["#/s/1", "/l"]);
  },
);
