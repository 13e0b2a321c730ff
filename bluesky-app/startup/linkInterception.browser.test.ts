import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { DEFAULT_HANDLE_DOMAIN, WEB_APP_URL } from "../core/config.ts";
import type { Router } from "../core/router.ts";
import { interceptLinks } from "./linkInterception.ts";

const go = vi.fn(async () => {});
const known = ["/", "/search", "/messages/settings", "/profile/a.example"];
interceptLinks({ go, hasRoute: (path: string) => known.includes(path) } as unknown as Router);

/** What the browser would do with the click, had the test page not kept it from doing so. */
let isLeftToBrowser = false;
const catchClick = (event: Event) => {
  isLeftToBrowser = !event.defaultPrevented;
  event.preventDefault();
};
for (const type of ["click", "auxclick"]) window.addEventListener(type, catchClick);
afterAll(() => {
  for (const type of ["click", "auxclick"]) window.removeEventListener(type, catchClick);
});
beforeEach(() => go.mockClear());

function click(attributes: Record<string, string>, options: MouseEventInit = {}): void {
  const type = options.button ? "auxclick" : "click";
  const link = document.createElement("a");
  for (const [name, value] of Object.entries(attributes)) link.setAttribute(name, value);
  const label = link.appendChild(document.createElement("b"));
  document.body.replaceChildren(link);
  label.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, ...options }));
}

it.each<[string, string, MouseEventInit?]>([
  ["/search?q=gulls#top", "/search?q=gulls#top"],
  [`${WEB_APP_URL}/profile/a.example`, "/profile/a.example"],
  [`${WEB_APP_URL}/profile/a.example`, "/profile/a.example", { button: 1 }],
  [`https://marta.${DEFAULT_HANDLE_DOMAIN}/whatever`, `/profile/marta.${DEFAULT_HANDLE_DOMAIN}`],
])("%s opens inside the client", (href, path, options) => {
  click({ href, "data-external": "" }, options);
  expect(go).toHaveBeenCalledExactlyOnceWith(path);
  expect(isLeftToBrowser).toBe(false);
});

it.each<[string, Record<string, string>, MouseEventInit?]>([
  ["a page without a screen", { href: "/tos.html" }],
  ["the network's own chat settings", { href: `${WEB_APP_URL}/messages/settings` }],
  ["another site that looks like a path", { href: "//other.example/search" }],
  ["a site whose name only ends alike", { href: `https://not${DEFAULT_HANDLE_DOMAIN}/search` }],
  ["a link marked as external", { href: "/search", "data-external": "true" }],
  ["a download", { href: "/search" }, { altKey: true }],
  ["a right click", { href: `${WEB_APP_URL}/search` }, { button: 2 }],
  ["an e-mail address", { href: "mailto:marta@example.com" }],
  ["an address that is none", { href: "https://" }],
])("%s is left to the browser", (_what, attributes, options) => {
  click(attributes, options);
  expect(go).not.toHaveBeenCalled();
  expect(isLeftToBrowser).toBe(true);
});
