/*
 * Draws the tab strip in a box 300 pixels wide and chooses every tab, forwards and then backwards,
 * by rendering it with another `value`. After each choice it measures how much of the tab lies
 * outside the row or under its fading end, in both writing directions.
 */
import "../tokens.css";
import "../base.css";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { DeepBrowsingProvider } from "./DeepBrowsing.tsx";
import { Tabs } from "./Tabs.tsx";

/**
 * The strip reads this width from the row's computed padding, so a change of that padding has to
 * be repeated here.
 */
const FADE_PX = 24;
const TABS = ["Discover", "Explore Relays", "Relay Reviews", "Articles"].map((label) => ({
  value: label,
  label,
}));

test.each(["ltr", "rtl"])(
  "a chosen tab is seen whole beside the fading end of the row (%s)",
  async (direction) => {
    const { wrapper: Providers } = createTestProviders();
    const draw = (value: string) => (
      <Providers>
        <DeepBrowsingProvider active={false}>
          <div dir={direction} style={{ width: 300 }}>
            <Tabs tabs={TABS} value={value} onTabChange={() => {}} />
          </div>
        </DeepBrowsingProvider>
      </Providers>
    );
    const screen = await render(draw("Discover"));
    const row = screen.getByRole("tablist").element().getBoundingClientRect();
    for (const { value } of [...TABS, ...TABS.toReversed()]) {
      await screen.rerender(draw(value));
      const tab = screen.getByRole("tab", { name: value }).element();
      // Left to right, with a row from 0 to 300, a tab that ends at 290 gives 290 - 300 + 24 = 14
      // hidden pixels. Right to left the fade is at the left edge. A tab in full view gives zero
      // or less.
      const getHiddenPx = () => {
        const { left, right } = tab.getBoundingClientRect();
        return direction === "ltr"
          ? Math.max(row.left - left, right - row.right + FADE_PX)
          : Math.max(right - row.right, row.left + FADE_PX - left);
      };
      // The row scrolls smoothly, so the place is asked for until it is reached; fractions of a
      // pixel don't count.
      await expect.poll(getHiddenPx).toBeLessThan(1);
    }
  },
);
