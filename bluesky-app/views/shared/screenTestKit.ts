/** What the browser tests of single screens share: a page element with the router's life cycle, without a router. */

import type { RouteParams, Router } from "../../core/router.ts";
import type { PreferenceRecord } from "../../core/wire.ts";
import type { Api } from "../../network/api.ts";
import { makeDataLayer, makePluginService } from "../../ui/testKit.ts";
import type { Screen, ScreenCall, ViewContext } from "../../viewContext.ts";

export interface ShownScreen {
  root: HTMLElement;
  show(action?: "advance" | "restore"): void;
  hide(): void;
}

/**
 * Opens a screen for a test and shows it once, as a link would. The root replaces whatever the
 * body held, so one screen stands in the document at a time.
 */
export async function openScreen(
  screen: Screen,
  {
    api = {},
    preferences = [],
    context = {},
    params = {},
    router = {},
  }: {
    api?: { [Name in keyof Api]?: unknown };
    preferences?: PreferenceRecord[];
    context?: { [Name in keyof ViewContext]?: unknown };
    params?: RouteParams;
    router?: Partial<Router>;
  },
): Promise<ShownScreen> {
  const root = document.createElement("div");
  document.body.replaceChildren(root);
  // `context` is spread last and replaces whole entries: a test that passes `pluginService` loses
  // the default one, `isPreviewMode` included.
  const fullContext = {
    isAuthenticated: true,
    api,
    auth: { requireAuth: async () => {} },
    dataLayer: makeDataLayer(api, { preferences }),
    pluginService: { ...makePluginService(), isPreviewMode: false },
    interactionHandlers: { postInteractionHandler: {}, profileInteractionHandler: {} },
    ...context,
  } as unknown as ViewContext;
  // Awaited before the first `show()`, so that the listeners a screen adds while it is set up hear
  // that first "page-show".
  await screen({ root, layout: null, router, params, context: fullContext } as unknown as ScreenCall);
  const show: ShownScreen["show"] = (action = "advance") => {
    root.dispatchEvent(new CustomEvent("page-show", { detail: { scrollY: window.scrollY, action } }));
  };
  show();
  const hide = () => {
    // The window hears of the change before the root is told that it is hidden.
    window.dispatchEvent(new Event("page-transition"));
    root.dispatchEvent(new CustomEvent("page-hide"));
  };
  return { root, show, hide };
}
