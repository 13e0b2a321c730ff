import "../tokens.css";
import "../base.css";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { localStorageService } from "../../services/singletons.ts";
import { type PageHandle, PrimaryPageContext, type PrimaryPageName } from "./PrimaryPageContext.ts";
import { PrimaryPageLayout } from "./PrimaryPageLayout.tsx";
import { type ScrollMemory, ScrollMemoryContext } from "./pageScroll.ts";
import { Tabs } from "./Tabs.tsx";

beforeEach(() => {
  document.documentElement.style.setProperty("--vh", "600px");
  return page.viewport(1000, 600);
});
afterEach(() => {
  localStorageService.setEnableSingleColumnLayout(true);
  document.documentElement.removeAttribute("style");
});

const memories: Record<string, ScrollMemory> = {};

interface PagesProps {
  current: PrimaryPageName;
  height?: number;
  /** What stands before the content. */
  above?: number;
  handles: Record<string, PageHandle | null>;
}

function Pages({ current, height = 5000, above = 0, handles }: PagesProps) {
  const names: PrimaryPageName[] = ["home", "search"];
  return (
    <PrimaryPageContext value={{ navigate: () => {}, current, display: true }}>
      {names.map((name) => (
        <div
          key={name}
          hidden={name !== current}
          style={{ height: "600px", display: name === current ? "" : "none" }}
        >
          <ScrollMemoryContext value={memories[name] ?? { top: 0 }}>
            <PrimaryPageLayout
              pageName={name}
              title={name}
              displayScrollToTopButton
              ref={(handle) => {
                handles[name] = handle;
              }}
            >
              <Tabs
                tabs={[{ value: "notes", label: "Notes", count: 100 }]}
                value="notes"
                onTabChange={() => {}}
              />
              <div style={{ height: above }} />
              <div data-entry={name} style={{ height: name === "home" ? height : 100 }}>
                {name}
              </div>
            </PrimaryPageLayout>
          </ScrollMemoryContext>
        </div>
      ))}
    </PrimaryPageContext>
  );
}

async function draw(isSingleColumn: boolean) {
  localStorageService.setEnableSingleColumnLayout(isSingleColumn);
  memories.home = { top: 0 };
  memories.search = { top: 0 };
  const handles: PagesProps["handles"] = {};
  const { wrapper: Providers, page: account } = createTestProviders();
  const wrap = (props: Omit<PagesProps, "handles">) => (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <Pages {...props} handles={handles} />
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
  const { rerender, unmount } = await render(wrap({ current: "home" }));
  const getScroller = () => document.querySelector("[data-scrolls]") ?? document.documentElement;
  return {
    handles,
    account,
    unmount,
    getTop: () => getScroller().scrollTop,
    /** In steps, as a wheel does. */
    async scroll(...tops: number[]) {
      for (const top of tops) {
        getScroller().scrollTop = top;
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
      }
    },
    show: (current: PrimaryPageName, height?: number, above?: number) =>
      rerender(
        wrap({ current, ...(height !== undefined && { height }), ...(above !== undefined && { above }) }),
      ),
  };
}

const press = (text: string) =>
  page
    .getByText(text)
    .last()
    .element()
    .dispatchEvent(new MouseEvent("click", { bubbles: true }));

const layouts = test.each([
  ["one column", true],
  ["two columns", false],
]);

layouts(
  "%s: a page is found where it was left, unless it was sent to its top meanwhile",
  async (_, isSingle) => {
    const { handles, account, getTop, scroll, show } = await draw(isSingle);
    await scroll(2000);
    await show("search");
    await expect.poll(getTop).toBe(0);
    await show("home");
    await expect.poll(getTop).toBe(2000);

    await show("search");
    handles.home?.scrollToTop("smooth");
    await show("home");
    await expect.poll(getTop).toBe(0);

    await scroll(1000);
    await show("search");
    // Both may be drawn in one step.
    account.logIn({ pubkey: "a".repeat(64) });
    await show("home");
    await expect.poll(getTop).toBe(0);
  },
);

layouts(
  "%s: what one has pressed is where it was, though the page has grown above it",
  async (_, isSingle) => {
    const { getTop, scroll, show } = await draw(isSingle);
    await scroll(2000);
    press("home");
    await show("search");
    await show("home", 5000, 300);
    await expect.poll(getTop).toBe(2300);
  },
);

layouts(
  "%s: what one comes back to stays where it was, though something in view above it still grows, until one scrolls",
  async (_, isSingle) => {
    const { getTop, scroll, show } = await draw(isSingle);
    await show("home", 5000, 300);
    await scroll(200);
    press("home");
    await show("search");
    await show("home", 5000, 300);
    await expect.poll(getTop).toBe(200);
    await show("home", 5000, 400);
    await expect.poll(getTop).toBe(300);
    await scroll(250);
    await show("home", 5000, 500);
    await scroll(getTop());
    expect(getTop()).toBe(250);
  },
);

layouts(
  "%s: what joins above the reader moves nothing, also in browsers that leave that to the page, as on iPhones",
  async (_, isSingle) => {
    const { getTop, scroll, show } = await draw(isSingle);
    const style = document.head.appendChild(document.createElement("style"));
    style.textContent = "* { overflow-anchor: none }";
    await show("search");
    await show("home");
    await scroll(2000);
    await show("home", 5000, 300);
    await expect.poll(getTop).toBe(2300);

    press("home");
    await show("search");
    await show("home", 5000, 300);
    await expect.poll(getTop).toBe(2300);
    await show("home", 5000, 400);
    await expect.poll(getTop).toBe(2400);
    await scroll(getTop());
    expect(getTop()).toBe(2400);
    await scroll(0);
    await show("home", 5000, 500);
    await scroll(getTop());
    expect(getTop()).toBe(0);
    style.remove();
  },
);

layouts(
  "%s: whoever presses what leads to the top gets there, also on iPhones, though more joins above meanwhile",
  async (_, isSingle) => {
    const { handles, getTop, scroll, show } = await draw(isSingle);
    const style = document.head.appendChild(document.createElement("style"));
    style.textContent = "* { overflow-anchor: none }";
    await show("search");
    await show("home");
    await scroll(2000);
    press("home");
    handles.home?.scrollToTop("smooth");
    await show("home", 5000, 300);
    await expect.poll(getTop).toBe(0);
    // Whoever reads on keeps their place from then on.
    window.dispatchEvent(new WheelEvent("wheel"));
    await scroll(700);
    await show("home", 5000, 500);
    await expect.poll(getTop).toBe(900);
    style.remove();
  },
);

test("a page made anew goes to its place as soon as it is long enough", async () => {
  const { scroll, unmount } = await draw(true);
  await scroll(2000);
  await unmount();
  const kept = memories.home;
  expect(kept).toEqual({ top: 2000 });
  const next = await draw(true);
  await next.show("search");
  memories.home = { top: 2000 };
  await next.show("home", 200);
  await next.scroll();
  await next.show("home", 5000);
  await expect.poll(next.getTop).toBe(2000);
});

test("a page made anew shows what one has pressed, though what stands above it has another height", async () => {
  const { scroll, unmount } = await draw(true);
  await scroll(2000);
  press("home");
  await unmount();
  const kept = memories.home;
  const next = await draw(true);
  await next.show("search");
  if (kept) memories.home = kept;
  await next.show("home", 5000, 300);
  await expect.poll(next.getTop).toBe(2300);
});

layouts(
  "%s: reading on hides the tabs, turning back brings them and the way to the top",
  async (_, isSingle) => {
    const { getTop, scroll } = await draw(isSingle);
    const tabs = page.getByRole("tablist").element().parentElement;
    await expect.element(page.getByRole("tab")).toHaveTextContent("Notes99+");
    await scroll(900, 1200, 1500);
    await expect.poll(() => tabs?.dataset.away).toBe("true");
    await scroll(1400);
    await expect.poll(() => tabs?.dataset.away).toBeUndefined();
    const button = page.getByRole("button", { name: "Back to top" });
    await expect.element(button).toBeEnabled();
    button.element().dispatchEvent(new MouseEvent("click", { bubbles: true }));
    await expect.poll(getTop).toBe(0);
  },
);
