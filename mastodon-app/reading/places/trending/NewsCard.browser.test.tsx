/*
 * Draws a news card in a bar 320 pixels wide with a doubled root font size and checks that the
 * card stays narrower than the bar.
 */
import { afterEach, expect, it } from "vitest";
import { clearPage, draw, find } from "../../../core/kit/testPage.tsx";
import { NewsCard } from "./NewsCard.tsx";
import type { TrendLink } from "./trends.ts";
import "./Trending.css";

afterEach(() => {
  clearPage();
  // The font size sits on the root element, outside the drawn page, so it would carry over into a
  // later test.
  document.documentElement.style.fontSize = "";
});

it("a piece of news can be read without scrolling sideways, also in large letters", () => {
  document.documentElement.style.fontSize = "32px";
  const link = { url: "https://news.example/1", title: "Fog", description: "", history: [] } as object;
  draw(
    <div class="news-bar" style={{ width: 320 }}>
      <ul>
        <NewsCard link={link as TrendLink} instance="a.example" selectedLink={undefined} />
      </ul>
    </div>,
  );
  expect(find(".news-card").offsetWidth).toBeLessThan(320);
});
