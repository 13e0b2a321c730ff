/*
 * Tries the message menus in a real browser: how the hook opens them by key and by long press,
 * which presses it leaves to the browser, and how each menu treats the input that follows. A small
 * message component exposes the name of the open menu as an attribute, so the hook can be tested
 * without drawing a menu.
 */
import { useRef } from "react";
import { createPortal } from "react-dom";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { MessageActionOverlay } from "./MessageActionOverlay.tsx";
import { MessageContextMenu } from "./MessageContextMenu.tsx";
import { useMessageMenus } from "./useMessageMenus.ts";

/**
 * The button is a child of the article for React but not in the DOM. Its events therefore reach
 * the article's handlers, although it lies outside the content.
 */
function Message() {
  const content = useRef<HTMLDivElement>(null);
  const { menu, handlers } = useMessageMenus(content);
  return (
    <article tabIndex={-1} data-menu={menu?.name} {...handlers}>
      <div ref={content}>And soup.</div>
      {createPortal(<button type="button">Enlarged picture</button>, document.body)}
    </article>
  );
}

test("the menu of a message comes by the keys too, and leaves an enlarged picture alone", async () => {
  const { getByRole, getByText } = await render(<Message />);
  const message = getByRole("article");
  let isBrowserMenuOpen = false;
  // The window comes last as the event bubbles, so the handlers of the message have already had
  // their say. Preventing it afterwards keeps a real browser menu from opening over the test.
  const listener = (event: Event) => {
    isBrowserMenuOpen = !event.defaultPrevented;
    event.preventDefault();
  };
  window.addEventListener("contextmenu", listener);
  await getByText("Enlarged picture").click({ button: "right" });
  await expect.poll(() => isBrowserMenuOpen).toBe(true);
  expect(message.element().getAttribute("data-menu")).toBeNull();

  const element = message.element();
  // The locator yields a plain Element, which has no focus method for TypeScript.
  if (element instanceof HTMLElement) element.focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(message).toHaveAttribute("data-menu", "context");
  window.removeEventListener("contextmenu", listener);
});

test("the browser's menu for a picture doesn't end a long press on it", async () => {
  // The spy still calls through while its argument is worked out, so from here on every media
  // query gets the real answer to "not all", which never matches.
  vi.spyOn(window, "matchMedia").mockReturnValue(window.matchMedia("not all"));
  const { getByRole, getByText } = await render(<Message />);
  const target = getByText("And soup.").element();
  // Returns false when a handler prevented the event, which means that the browser's menu stays
  // shut.
  const openBrowserMenu = () =>
    target.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
  const touch = new Touch({ identifier: 1, target });
  target.dispatchEvent(new TouchEvent("touchstart", { touches: [touch], bubbles: true }));
  expect(openBrowserMenu()).toBe(false);
  await expect.element(getByRole("article")).toHaveAttribute("data-menu", "overlay");
  target.dispatchEvent(new TouchEvent("touchend", { bubbles: true }));
  // Once the finger is lifted, the browser may show its menu again.
  expect(openBrowserMenu()).toBe(true);
  vi.restoreAllMocks();
});

test("the menu of a long press drops the click of the lifted finger, and takes one by key", async () => {
  const [onReply, onClose] = [vi.fn(), vi.fn()];
  const nothing = () => {};
  const { getByRole } = await render(
    <MessageActionOverlay
      originRect={new DOMRect(20, 200, 200, 40)}
      onReply={onReply}
      onCopy={nothing}
      onReact={nothing}
      onMore={nothing}
      onClose={onClose}
    >
      And soup.
    </MessageActionOverlay>,
    createTestProviders(),
  );
  const reply = getByRole("menuitem", { name: "Reply" });
  // A click with detail 1 and no pointer press on the overlay before it looks just like the one
  // from the finger that opened it.
  reply.element().dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  expect(onReply).not.toHaveBeenCalled();
  const element = reply.element();
  if (element instanceof HTMLElement) element.focus();
  // Enter on a focused button makes a click with detail 0, which the overlay lets through.
  await userEvent.keyboard("{Enter}");
  expect(onReply).toHaveBeenCalledOnce();
});

test.each([480, 600, 760])("%i px wide: all emoji stay open when the mouse moves on", async (width) => {
  await page.viewport(width, 800);
  const onClose = vi.fn();
  const nothing = () => {};
  const message = new DOMRect(20, 400, 300, 40);
  const { getByRole } = await render(
    <ScreenSizeProvider>
      <MessageContextMenu
        anchorPoint={{ x: 160, y: 420 }}
        originRect={message}
        onReply={nothing}
        onCopy={nothing}
        onReact={nothing}
        onClose={onClose}
      />
    </ScreenSizeProvider>,
    createTestProviders(),
  );
  const more = getByRole("button", { name: "Show more..." });
  // Read before the click, because the button goes away when the picker takes the place of the
  // quick reactions.
  const { right, top, bottom } = more.element().getBoundingClientRect();
  await more.click();
  // The picker is loaded lazily; a button inside the expanded bar shows that it has arrived.
  await expect.poll(() => document.querySelector(".message-reactions[data-expanded] button")).not.toBeNull();
  // One pixel inside the right edge of the former button, where the mouse would still be after the
  // click.
  const place = { clientX: right - 1, clientY: (top + bottom) / 2 };
  // Sent to the document itself, where the menu listens for moves.
  document.dispatchEvent(new PointerEvent("pointermove", { ...place, pointerType: "mouse" }));
  expect(onClose).not.toHaveBeenCalled();
  // The size of the viewport outlasts the test, so it is set back for those that follow.
  await page.viewport(1280, 800);
});
