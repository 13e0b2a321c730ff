import { useRef } from "react";
import { createPortal } from "react-dom";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { useMessageMenus } from "./useMessageMenus.ts";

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
  const listener = (event: Event) => {
    isBrowserMenuOpen = !event.defaultPrevented;
    event.preventDefault();
  };
  window.addEventListener("contextmenu", listener);
  await getByText("Enlarged picture").click({ button: "right" });
  await expect.poll(() => isBrowserMenuOpen).toBe(true);
  expect(message.element().getAttribute("data-menu")).toBeNull();

  const element = message.element();
  if (element instanceof HTMLElement) element.focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(message).toHaveAttribute("data-menu", "context");
  window.removeEventListener("contextmenu", listener);
});
