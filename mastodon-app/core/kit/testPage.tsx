import { type ComponentChildren, render } from "preact";
import { act } from "preact/test-utils";
import { vi } from "vitest";
import { IconSpriteProvider } from "./icons/IconSpriteProvider.tsx";
import { HashRouter } from "./links/router.tsx";

const root = document.createElement("div");

/** For tests: draws into the page, inside what the client's root provides. */
export function draw(children: ComponentChildren): void {
  if (!root.isConnected) document.body.append(root);
  act(() =>
    render(
      <HashRouter>
        <IconSpriteProvider>{children}</IconSpriteProvider>
      </HashRouter>,
      root,
    ),
  );
}

/** Takes everything away that was drawn, sheets and toasts included. */
export function clearPage(): void {
  act(() => render(null, root));
  document.querySelector(".toast-area")?.replaceChildren();
  document.body.replaceChildren();
}

/** Phones end a hidden page without another word. What the tab has kept is there for the next one. */
export function endPage(): void {
  const visibility = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  document.dispatchEvent(new Event("visibilitychange"));
  visibility.mockRestore();
  const kept = [{ ...sessionStorage }, { ...localStorage }];
  draw(null);
  Object.assign(sessionStorage, kept[0]);
  Object.assign(localStorage, kept[1]);
}

export function find<Found extends Element = HTMLElement>(selector: string): Found {
  const element = document.querySelector<Found>(selector);
  if (!element) throw new Error(`Nothing matches ${selector}`);
  return element;
}

/** The address of a drawn picture. The last rows of it are see-through. */
export function createPicture(size: number, clearRows = 0): string {
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = size;
  canvas.getContext("2d")?.fillRect(0, 0, size, size - clearRows);
  return canvas.toDataURL();
}
