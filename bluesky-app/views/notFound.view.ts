import { html, render } from "lit-html";
import { bindPageTitle, pageEffect } from "../core/router.ts";
import { headerTemplate } from "../ui/controls/header.ts";
import type { ScreenCall } from "../viewContext.ts";

export function notFoundView({ root }: ScreenCall): void {
  bindPageTitle(root, () => "Not Found");
  pageEffect(root, () => {
    render(
      html`<div id="not-found-view">
        ${headerTemplate({ title: "Not found" })}
        <main>
          <div class="empty-state">
            <h2>Page not found</h2>
            <a class="rounded-button primary-button" href="/">Go home</a>
          </div>
        </main>
      </div>`,
      root,
    );
  });
}
