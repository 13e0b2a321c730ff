import { StrictMode, useState } from "react";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeContext } from "../../providers/contexts/ScreenSizeContext.ts";
import { DropdownMenuItem } from "../DropdownMenuItems.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../menus/DropdownMenu.tsx";
import { HoverCard } from "../menus/HoverCard.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../menus/Popover.tsx";
import { SecondaryPageContext } from "../navigation/SecondaryPageContext.ts";
import { SecondaryPageLink } from "../navigation/SecondaryPageLink.tsx";
import { AlertDialog, AlertDialogContent, AlertDialogTitle } from "./AlertDialog.tsx";
import { Dialog, DialogContent, DialogTitle } from "./Dialog.tsx";
import { Drawer, DrawerContent, DrawerTitle } from "./Drawer.tsx";
import { modalManager } from "./modalManager.ts";
import { ResponsiveDialog } from "./ResponsiveDialog.tsx";
import "../tokens.css";
import "../base.css";

/** What Back does first; the rest is the page manager's. */
const goBack = () => modalManager.pop();

beforeEach(() => {
  expect(modalManager.modals).toEqual([]);
});

function Screen() {
  const [isDialogOpen, setIsDialogOpen] = useState(true);
  const [isDrawerOpen, setIsDrawerOpen] = useState(false);
  return (
    <Dialog open={isDialogOpen} onOpenChange={setIsDialogOpen}>
      <DialogContent>
        <DialogTitle>Dialog</DialogTitle>
        <button type="button" onClick={() => setIsDrawerOpen(true)}>
          Open
        </button>
        <Drawer open={isDrawerOpen} onOpenChange={setIsDrawerOpen}>
          <DrawerContent title="Panel" />
        </Drawer>
      </DialogContent>
    </Dialog>
  );
}

test("Back closes what lies on top, one at a time, then leaves the page to itself", async () => {
  await render(<Screen />);
  await userEvent.click(page.getByRole("button", { name: "Open" }));
  await expect.element(page.getByRole("dialog", { name: "Panel" })).toBeVisible();
  expect(goBack()).toBe(true);
  await expect.element(page.getByRole("dialog", { name: "Dialog" })).toBeVisible();
  await vi.waitFor(() => expect(page.getByRole("dialog", { name: "Panel" }).elements()).toHaveLength(0));
  expect(goBack()).toBe(true);
  await vi.waitFor(() => expect(page.getByRole("dialog").elements()).toHaveLength(0));
  expect(goBack()).toBe(false);
});

test.each([
  ["dialog", Dialog, DialogContent],
  ["drawer", Drawer, DrawerContent],
  ["popover", Popover, PopoverContent],
] as const)("a link in a %s closes it, so that one sees the page", async (_, Overlay, Content) => {
  const push = vi.fn();
  await render(
    <SecondaryPageContext value={{ push, pop: () => {} }}>
      <Overlay defaultOpen>
        <Content>
          <SecondaryPageLink to="/users/juno">Juno</SecondaryPageLink>
        </Content>
      </Overlay>
    </SecondaryPageContext>,
  );
  const link = page.getByRole("link", { name: "Juno" });
  await expect.element(link).toBeInTheDocument();
  link.element().dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true }));
  expect(push).toHaveBeenCalledExactlyOnceWith("/users/juno");
  await vi.waitFor(() => expect(page.getByRole("dialog").elements()).toHaveLength(0));
  expect(goBack()).toBe(false);
});

test.each([
  ["dialog", Dialog, DialogContent],
  ["drawer", Drawer, DrawerContent],
] as const)("a %s whose owner keeps it open is asked again at the next Back", async (_, Overlay, Content) => {
  const ask = vi.fn();
  const { rerender } = await render(
    <Overlay open onOpenChange={ask}>
      <Content>Typed text</Content>
    </Overlay>,
  );
  await vi.waitFor(() => expect(goBack()).toBe(true));
  expect(goBack()).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
  await rerender(
    <Overlay open={false} onOpenChange={ask}>
      <Content>Typed text</Content>
    </Overlay>,
  );
  await vi.waitFor(() => expect(goBack()).toBe(false));
});

test.each([
  ["dialog", Dialog, DialogContent],
  ["drawer", Drawer, DrawerContent],
] as const)(
  "Escape closes a %s, but not while an input method has a word to take back",
  async (_, Overlay, Content) => {
    const ask = vi.fn();
    await render(
      <Overlay open onOpenChange={ask}>
        <Content>Typed text</Content>
      </Overlay>,
    );
    const pressEscape = (isComposing: boolean) =>
      document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", isComposing, cancelable: true }));
    pressEscape(true);
    expect(ask).not.toHaveBeenCalled();
    pressEscape(false);
    expect(ask).toHaveBeenCalledOnce();
  },
);

test("what leaves the screen while open no longer holds Back; a drawer's owner hears of it, a dialog's doesn't", async () => {
  const onDialogChange = vi.fn();
  const onDrawerChange = vi.fn();
  const { unmount } = await render(
    <StrictMode>
      <Drawer open onOpenChange={onDrawerChange} />
      <Dialog open onOpenChange={onDialogChange} />
      <AlertDialog open onOpenChange={onDialogChange} />
    </StrictMode>,
  );
  await vi.waitFor(() => expect(modalManager.modals).toHaveLength(3));
  await new Promise(requestAnimationFrame);
  expect(onDrawerChange).not.toHaveBeenCalled();
  await unmount();
  await vi.waitFor(() => expect(modalManager.modals).toEqual([]));
  expect(onDrawerChange.mock.calls).toEqual([[false]]);
  expect(onDialogChange).not.toHaveBeenCalled();
});

test("a question is closed by Back and by no press beside it", async () => {
  const onOpenChange = vi.fn();
  await render(
    <AlertDialog open onOpenChange={onOpenChange}>
      <AlertDialogContent>
        <AlertDialogTitle>Logout</AlertDialogTitle>
      </AlertDialogContent>
    </AlertDialog>,
  );
  await expect.element(page.getByRole("alertdialog")).toBeVisible();
  await page.elementLocator(document.documentElement).click({ position: { x: 5, y: 5 }, force: true });
  expect(onOpenChange).not.toHaveBeenCalled();
  goBack();
  expect(onOpenChange).toHaveBeenCalledWith(false);
});

/** Sends what fingers at these heights tell the panel. */
function touch(panel: Element, type: string, ys: number[], timeMs = 0) {
  const touches = ys.map((clientY, identifier) => new Touch({ identifier, target: panel, clientY }));
  const event = new TouchEvent(type, {
    bubbles: true,
    cancelable: true,
    touches: type === "touchend" ? [] : touches,
    changedTouches: touches,
  });
  Object.defineProperty(event, "timeStamp", { value: timeMs });
  panel.dispatchEvent(event);
}

function getPanel(): HTMLElement {
  const panel = page.getByRole("dialog").element();
  if (!(panel instanceof HTMLElement)) throw new TypeError("No panel");
  return panel;
}

test.each([
  ["the shortest pull that closes", 400, [0, 50, 101], 300, true],
  ["a pull that is too short", 400, [0, 50, 99], 300, false],
  ["a low panel, which wants 80 px", 200, [0, 50, 79], 300, false],
  ["a flick", 400, [0, 10, 40], 20, true],
  ["a movement upwards", 400, [0, -150], 20, false],
  ["hardly a movement", 400, [0, 8], 2, false],
])("%s", async (_, height, ys, stepMs, isClosed) => {
  const onOpenChange = vi.fn();
  await render(
    <Drawer open onOpenChange={onOpenChange}>
      <DrawerContent style={{ height }}>Content</DrawerContent>
    </Drawer>,
  );
  const panel = getPanel();
  for (const [index, y] of ys.entries()) {
    touch(panel, index === 0 ? "touchstart" : "touchmove", [y], 1000 + index * stepMs);
  }
  touch(panel, "touchend", [ys.at(-1) ?? 0]);
  expect(onOpenChange.mock.calls).toEqual(isClosed ? [[false]] : []);
  expect(panel.style.transform).toBe("");
});

test("a panel that is itself scrolled comes back into view before it closes", async () => {
  await render(
    <Drawer open>
      <DrawerContent style={{ height: 400, overflowY: "auto" }}>
        <div style={{ flex: "none", height: 900 }} />
      </DrawerContent>
    </Drawer>,
  );
  const panel = getPanel();
  panel.scrollTop = 100;
  touch(panel, "touchstart", [0]);
  touch(panel, "touchmove", [40]);
  expect(panel.style.transform).toBe("");
});

test("a second finger ends the pull, and the panel springs back; in an enlarged page it stays", async () => {
  await render(
    <Drawer open>
      <DrawerContent>Content</DrawerContent>
    </Drawer>,
  );
  const panel = getPanel();
  touch(panel, "touchstart", [0]);
  touch(panel, "touchmove", [40]);
  expect(panel.style.transform).toBe("translateY(40px)");
  touch(panel, "touchstart", [40, 80]);
  expect(panel.style.transform).toBe("");

  vi.stubGlobal("visualViewport", Object.assign(new EventTarget(), { scale: 2 }));
  touch(panel, "touchstart", [0]);
  touch(panel, "touchmove", [40]);
  expect(panel.style.transform).toBe("");
  vi.unstubAllGlobals();
});

test("a small screen shows a drawer, a wide one a dialog, and what is open stays what it is", async () => {
  const draw = (isSmallScreen: boolean, isOpen = true) => (
    <ScreenSizeContext value={{ isSmallScreen, isLargeScreen: false }}>
      <ResponsiveDialog open={isOpen} onOpenChange={() => {}}>
        Content
      </ResponsiveDialog>
    </ScreenSizeContext>
  );
  const { rerender } = await render(draw(true));
  await expect.element(page.getByRole("dialog")).toHaveClass("drawer");
  await rerender(draw(false));
  await expect.element(page.getByRole("dialog")).toHaveClass("drawer");
  await rerender(draw(false, false));
  await rerender(draw(false));
  await vi.waitFor(() => expect(page.getByRole("dialog").element()).toHaveClass("dialog"));
});

test("however much it holds, a drawer leaves as much of the page in view as its own style asks for", async () => {
  await render(
    <ScreenSizeContext value={{ isSmallScreen: true, isLargeScreen: false }}>
      <ResponsiveDialog open onOpenChange={() => {}}>
        <div style={{ height: 5000 }} />
      </ResponsiveDialog>
    </ScreenSizeContext>,
  );
  await expect.element(page.getByRole("dialog")).toBeVisible();
  expect(page.getByRole("dialog").element().clientHeight).toBeCloseTo(0.9 * innerHeight, -1);
});

function Menu({ onCardClick, itemCount = 1 }: { onCardClick: () => void; itemCount?: number }) {
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for a card that opens its note
    // biome-ignore lint/a11y/noStaticElementInteractions: as above
    <div onClick={onCardClick} style={{ height: 3000 }}>
      <DropdownMenu>
        <DropdownMenuTrigger>Open</DropdownMenuTrigger>
        <DropdownMenuContent className="test-list" showScrollButtons>
          {Array.from({ length: itemCount }, (_, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they never change
            <DropdownMenuItem key={index}>Entry</DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  );
}

const isBlocked = (element: Element, type: string) =>
  !element.dispatchEvent(new Event(type, { bubbles: true, cancelable: true }));

test("a press beside a menu closes it and reaches nothing else", async () => {
  const onCardClick = vi.fn();
  await render(<Menu onCardClick={onCardClick} />);
  const card = page.elementLocator(document.documentElement);
  await userEvent.click(page.getByRole("button"));
  const layer = document.querySelector<HTMLElement>(".outside-layer");
  // The end of a press that began before the menu was there.
  layer?.click();
  await expect.element(page.getByRole("menu")).toBeVisible();
  await card.click({ position: { x: 600, y: 400 } });
  await vi.waitFor(() => expect(page.getByRole("menu").elements()).toHaveLength(0));
  expect(onCardClick).not.toHaveBeenCalled();
  await card.click({ position: { x: 600, y: 400 } });
  expect(onCardClick).toHaveBeenCalledOnce();
});

test("a page that was scrolled behind an open popover stays there once that has closed", async () => {
  await render(
    <div style={{ height: "300vh" }}>
      <Popover>
        <PopoverTrigger>React</PopoverTrigger>
        <PopoverContent>Hearts</PopoverContent>
      </Popover>
    </div>,
  );
  const trigger = page.getByRole("button", { name: "React" });
  await trigger.click();
  await expect.element(page.getByRole("dialog")).toHaveFocus();
  window.scrollTo(0, window.innerHeight);
  await userEvent.keyboard("{Escape}");
  await expect.element(trigger).toHaveFocus();
  expect(window.scrollY).toBe(window.innerHeight);
});

test("a double click opens a menu and doesn't close it again; one on an entry reaches nothing beneath", async () => {
  const onCardClick = vi.fn();
  await render(<Menu onCardClick={onCardClick} />);
  await userEvent.dblClick(page.getByRole("button"));
  await expect.element(page.getByRole("menu")).toHaveAttribute("data-state", "open");
  await userEvent.dblClick(page.getByRole("menuitem"));
  await vi.waitFor(() => expect(page.getByRole("menu").elements()).toHaveLength(0));
  // The press on the entry, which React hands on to the card.
  expect(onCardClick).toHaveBeenCalledOnce();
});

test("a finger that scrolls from a menu's button opens nothing, a tap does", async () => {
  const onCardClick = vi.fn();
  await render(<Menu onCardClick={onCardClick} />);
  const button = page.getByRole("button").element();
  const send = (type: string) =>
    button.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType: "touch" }));
  for (const type of ["pointerdown", "pointercancel"]) send(type);
  await new Promise(requestAnimationFrame);
  expect(button).toHaveAttribute("aria-expanded", "false");
  for (const type of ["pointerdown", "pointerup", "click"]) send(type);
  await expect.element(page.getByRole("menu")).toBeVisible();
  expect(onCardClick).not.toHaveBeenCalled();
});

test("a link in the card on a name closes the card, and the dialog that the name stands in", async () => {
  await render(
    <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
      <Dialog defaultOpen>
        <DialogContent>
          <HoverCard trigger={<button type="button">Juno</button>}>
            <SecondaryPageLink to="/users/juno" onClick={(event) => event.stopPropagation()}>
              Rings the bells
            </SecondaryPageLink>
          </HoverCard>
        </DialogContent>
      </Dialog>
    </SecondaryPageContext>,
  );
  await userEvent.hover(page.getByRole("button", { name: "Juno" }));
  const link = page.getByText("Rings the bells");
  await userEvent.click(link);
  await expect.element(link).not.toBeInTheDocument();
  await vi.waitFor(() => expect(page.getByRole("dialog").elements()).toHaveLength(0));
});

test("a press without a pointer, as screen readers send it, opens a menu", async () => {
  await render(<Menu onCardClick={() => {}} />);
  page
    .getByRole("button")
    .element()
    .dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await expect.element(page.getByRole("menu")).toBeVisible();
});

test("with a menu open the page stays in place, the menu's own list scrolls, and Back closes it", async () => {
  const { unmount } = await render(<Menu onCardClick={() => {}} itemCount={80} />);
  await userEvent.click(page.getByRole("button"));
  const list = document.querySelector(".test-list");
  if (!list) throw new Error("no list");
  for (const type of ["wheel", "touchmove"]) {
    expect(isBlocked(document.body, type)).toBe(true);
    expect(isBlocked(list, type)).toBe(false);
  }
  await expect.poll(() => document.querySelectorAll(".menu-strip").length).toBe(1);
  list.scrollTop = 50;
  await expect.poll(() => document.querySelectorAll(".menu-strip").length).toBe(2);
  expect(goBack()).toBe(true);
  await vi.waitFor(() => expect(isBlocked(document.body, "wheel")).toBe(false));

  await userEvent.click(page.getByRole("button"));
  await unmount();
  expect(isBlocked(document.body, "wheel")).toBe(false);
  await vi.waitFor(() => expect(modalManager.modals).toEqual([]));
});

test("a field that the keyboard covers is lifted above it, and stays there; enlarging the page lifts nothing", async () => {
  const viewport = Object.assign(new EventTarget(), { offsetTop: 0, height: window.innerHeight, scale: 1 });
  vi.stubGlobal("visualViewport", viewport);
  await render(
    <Drawer open>
      <DrawerContent>
        <input aria-label="Answer" />
      </DrawerContent>
    </Drawer>,
  );
  const panel = getPanel();
  await userEvent.click(page.getByRole("textbox"));
  expect(panel.style.bottom).toBe("");
  viewport.height -= 300;
  for (let time = 0; time < 2; time++) {
    viewport.dispatchEvent(new Event("resize"));
    const { bottom } = page.getByRole("textbox").element().getBoundingClientRect();
    expect(bottom).toBeCloseTo(viewport.height - 12, 0);
  }
  viewport.scale = 2;
  viewport.dispatchEvent(new Event("resize"));
  expect(panel.style.bottom).toBe("");
  Object.assign(viewport, { height: window.innerHeight, scale: 1 });
  viewport.dispatchEvent(new Event("resize"));
  expect(panel.style.bottom).toBe("");
  vi.unstubAllGlobals();
});

test("the page stays in its place behind a dialog when the window keeps its scroll bar", async () => {
  const { documentElement, body } = document;
  vi.spyOn(window, "innerWidth", "get").mockReturnValue(documentElement.clientWidth + 15);
  documentElement.style.overflowY = "scroll";
  onTestFinished(() => {
    vi.restoreAllMocks();
    documentElement.style.overflowY = "";
  });
  await render(
    <>
      <header style={{ position: "sticky", top: 0 }}>Home</header>
      <div style={{ height: 3000 }} />
      <Screen />
    </>,
  );
  await expect.poll(() => body.hasAttribute("data-scroll-locked")).toBe(true);
  expect(getComputedStyle(body).marginRight).toBe("0px");
  window.scrollTo(0, 1000);
  expect(page.getByText("Home").element().getBoundingClientRect().top).toBe(0);
});

test("a screen reader meets the title of a drawer once", async () => {
  await render(
    <Drawer open>
      <DrawerContent title="Report">
        <DrawerTitle>Report</DrawerTitle>
      </DrawerContent>
    </Drawer>,
  );
  await expect.element(page.getByText("Report").nth(1)).toBeVisible();
  expect(page.getByRole("heading", { name: "Report" }).elements()).toHaveLength(1);
});
