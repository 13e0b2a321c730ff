import "../../../styles/base.css";
import { type MenuInstance, MenuItem } from "@szhsin/react-menu";
import { createRef } from "preact";
import { useState } from "preact/hooks";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { states } from "../../state/states.ts";
import { ModalSheet } from "../sheets/ModalSheet.tsx";
import { clearPage, draw } from "../testPage.tsx";
import { DirectionalSubMenu } from "./DirectionalSubMenu.tsx";
import { MenuConfirm } from "./MenuConfirm.tsx";
import { MenuLink } from "./MenuLink.tsx";
import { ViewportMenu } from "./ViewportMenu.tsx";

const choose = vi.fn();
const openPost = vi.fn();
const pressKey = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  document.body.innerHTML = '<div id="modal-container"></div>';
  document.addEventListener("keydown", pressKey);
  location.hash = "#/";
});

afterEach(() => {
  document.removeEventListener("keydown", pressKey);
  document.documentElement.dir = "";
  clearPage();
});

/** A tap, with everything that a browser makes of it. */
async function tap(element: Element): Promise<void> {
  const { x, y, width, height } = element.getBoundingClientRect();
  await tapAt(x + width / 2, y + height / 2);
}

async function tapAt(x: number, y: number): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect() ?? { x: 0, y: 0 };
  const devTools = cdp() as { send(method: string, parameters: object): Promise<unknown> };
  await devTools.send("Input.dispatchTouchEvent", {
    type: "touchStart",
    touchPoints: [{ x: frame.x + x, y: frame.y + y }],
  });
  await devTools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}

const getMenu = () => page.getByRole("menu").first();
const focusedText = () => document.activeElement?.textContent;

const PostMenu = () => (
  // biome-ignore lint/a11y/useKeyWithClickEvents: stands for a post, which has keys of its own
  // biome-ignore lint/a11y/noStaticElementInteractions: as above
  <div onClick={openPost} style={{ padding: 40, height: 300 }}>
    <ViewportMenu menuButton={<button type="button">More</button>}>
      <MenuItem onClick={choose}>Copy link</MenuItem>
      <MenuLink to="/notifications">Notifications</MenuLink>
      <DirectionalSubMenu label="Mute">
        <MenuItem onClick={choose}>One hour</MenuItem>
      </DirectionalSubMenu>
    </ViewportMenu>
  </div>
);

describe("a menu by keys", () => {
  it("opens, moves, opens what lies deeper and gives the focus back", async () => {
    draw(<PostMenu />);
    await userEvent.tab();
    await userEvent.keyboard("{Enter}");
    await expect.poll(focusedText).toBe("Copy link");
    await userEvent.keyboard("{ArrowDown}{ArrowDown}");
    await expect.poll(focusedText).toContain("Mute");
    await userEvent.keyboard("{ArrowRight}");
    await expect.element(page.getByRole("menuitem", { name: "One hour" })).toHaveFocus();
    pressKey.mockClear();
    await userEvent.keyboard("{Enter}");
    expect(choose).toHaveBeenCalledOnce();
    await expect.poll(focusedText).toBe("More");
    expect(pressKey).not.toHaveBeenCalled();
  });

  it("closes with Escape, and the sheet around it stays", async () => {
    const close = vi.fn();
    draw(
      <ModalSheet onClose={close}>
        <section tabIndex={-1} style={{ height: 300, background: "white" }}>
          <ViewportMenu menuButton={<button type="button">More</button>}>
            <MenuItem>Copy link</MenuItem>
          </ViewportMenu>
        </section>
      </ModalSheet>,
    );
    await userEvent.click(page.getByText("More"));
    await expect.element(getMenu()).toHaveFocus();
    await userEvent.keyboard("{Escape}");
    await expect.poll(() => getMenu().query()).toBeNull();
    expect(close).not.toHaveBeenCalled();
    await userEvent.keyboard("{Escape}");
    expect(close).toHaveBeenCalledOnce();
  });

  it("closes by the back gesture, and the sheet around it stays", async () => {
    const watchers: CloseWatcher[] = [];
    class NotedWatcher extends CloseWatcher {
      constructor() {
        super();
        watchers.push(this);
      }
    }
    vi.stubGlobal("CloseWatcher", NotedWatcher);
    onTestFinished(() => void vi.unstubAllGlobals());
    const close = vi.fn();
    draw(
      <ModalSheet onClose={close}>
        <PostMenu />
      </ModalSheet>,
    );
    await userEvent.click(page.getByText("More"));
    await expect.element(getMenu()).toBeVisible();
    act(() => watchers.at(-1)?.requestClose());
    await expect.poll(() => getMenu().query()).toBeNull();
    expect(close).not.toHaveBeenCalled();
    act(() => watchers.at(-1)?.requestClose());
    expect(close).toHaveBeenCalledOnce();
  });

  it("follows a link and remembers where the reader came from", async () => {
    draw(<PostMenu />);
    await userEvent.tab();
    await userEvent.keyboard("{Enter}");
    await expect.poll(focusedText).toBe("Copy link");
    await userEvent.keyboard("{ArrowDown}");
    await expect.poll(focusedText).toBe("Notifications");
    await userEvent.keyboard("{Enter}");
    expect(location.hash).toBe("#/notifications");
    expect(states.prevLocation).toMatchObject({ pathname: "/" });
    await expect.poll(focusedText).toBe("More");
  });
});

describe("a menu by touch", () => {
  it("opens, also what lies deeper, and acts once", async () => {
    draw(<PostMenu />);
    await tap(page.getByText("More").element());
    await expect.element(getMenu()).toBeVisible();
    await tap(page.getByText("Mute").element());
    await expect.element(page.getByText("One hour")).toBeVisible();
    await tap(page.getByText("One hour").element());
    await expect.poll(() => getMenu().query()).toBeNull();
    expect(choose).toHaveBeenCalledOnce();
    expect(focusedText()).toBe("More");
  });

  it("closes by a tap beside it, and the post beneath stays closed", async () => {
    draw(<PostMenu />);
    await tap(page.getByText("More").element());
    await expect.element(getMenu()).toBeVisible();
    openPost.mockClear();
    await tapAt(600, 200);
    await expect.poll(() => getMenu().query()).toBeNull();
    expect(openPost).not.toHaveBeenCalled();
    expect(focusedText()).toBe("More");
  });
});

describe("a question before an action", () => {
  const trigger = <button type="button">Block</button>;

  it("acts on the second press, or on the first where nothing needs asking", async () => {
    draw(
      <MenuConfirm confirmLabel="Block @ann?" onClick={choose}>
        {trigger}
      </MenuConfirm>,
    );
    await userEvent.click(page.getByText("Block", { exact: true }));
    expect(choose).not.toHaveBeenCalled();
    await userEvent.click(page.getByText("Block @ann?"));
    expect(choose).toHaveBeenCalledOnce();
    draw(
      <MenuConfirm confirm={false} onClick={choose}>
        {trigger}
      </MenuConfirm>,
    );
    await userEvent.click(page.getByText("Block", { exact: true }));
    expect(choose).toHaveBeenCalledTimes(2);
  });
});

it("a key that is held opens a question and doesn't answer it", async () => {
  draw(
    <MenuConfirm confirmLabel="Block @ann?" onClick={choose}>
      <button type="button">Block</button>
    </MenuConfirm>,
  );
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  await expect.poll(focusedText).toBe("Block @ann?");
  const held = { key: "Enter", repeat: true, bubbles: true, cancelable: true };
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", held));
  expect(choose).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  expect(choose).toHaveBeenCalledOnce();
});

it("opens at the other side where text runs from right to left", async () => {
  document.documentElement.dir = "rtl";
  const instance = createRef<MenuInstance>();
  draw(
    <ViewportMenu
      align="end"
      instanceRef={instance}
      menuButton={
        <button type="button" style={{ width: 500, margin: "0 200px" }}>
          More
        </button>
      }
    >
      <MenuItem>Copy link</MenuItem>
    </ViewportMenu>,
  );
  await act(() => instance.current?.openMenu());
  await expect.element(getMenu()).toBeVisible();
  const button = page.getByText("More").element().getBoundingClientRect();
  await expect
    .poll(() => Math.round(getMenu().element().getBoundingClientRect().left))
    .toBe(Math.round(button.left));
});

it("keeps inside the screen when its entries come after it has opened", async () => {
  const Late = () => {
    const [names, setNames] = useState<string[]>([]);
    return (
      <ViewportMenu
        overflow="auto"
        onMenuChange={({ open }) => {
          if (open)
            void Promise.resolve(Array.from({ length: 60 }, (_, i) => `${"Long ".repeat(9)}${i}`)).then(
              setNames,
            );
        }}
        menuButton={
          <button type="button" style={{ marginInlineStart: 150 }}>
            Lists
          </button>
        }
      >
        <MenuItem>All</MenuItem>
        {names.map((name) => (
          <MenuItem key={name}>{name}</MenuItem>
        ))}
      </ViewportMenu>
    );
  };
  await page.viewport(390, 600);
  draw(<Late />);
  await userEvent.click(page.getByRole("button", { name: "Lists" }));
  await expect.poll(() => document.querySelectorAll('[role="menuitem"]').length).toBe(61);
  const isInside = () => {
    const { left, right, top, bottom } = getMenu().element().getBoundingClientRect();
    return left >= 0 && right <= innerWidth && top >= 0 && bottom <= innerHeight;
  };
  await expect.poll(isInside).toBe(true);
});
