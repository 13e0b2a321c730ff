import { afterEach, expect, it } from "vitest";
import { page } from "vitest/browser";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { AuthorsBar } from "./AuthorsBar.tsx";
import "./Catchup.css";
import type { Author } from "./catchupPosts.ts";

afterEach(() => {
  clearPage();
  document.documentElement.removeAttribute("dir");
});

const authors = Array.from({ length: 400 }, (_, index) => ({
  account: { id: `${index}`, username: `author ${index}.`, avatar: "" },
  count: 400 - index,
})) as unknown as Author[];

const drawBar = (selected: string | null) =>
  draw(<AuthorsBar authors={authors} selected={selected} onSelect={() => {}} isAnimated={false} />);

it.each(["ltr", "rtl"])("draws few of many authors, also where one far away is chosen (%s)", async (dir) => {
  document.documentElement.dir = dir;
  drawBar(null);
  await expect.element(page.getByText("author 0.")).toBeInViewport();
  drawBar("300");
  await expect.element(page.getByText("author 300.")).toBeInViewport();
  expect(document.querySelectorAll(".filter-author").length).toBeLessThan(150);
});
