import { nothing, type TemplateResult } from "lit-html";
import { floatingComposeButtonTemplate } from "../../templates/floatingComposeButton.ts";
import type { ViewContext } from "../../viewContext.ts";

/** Begins a new post; only for readers whose own account is known. */
export function composeButtonTemplate({
  dataLayer,
  postComposerService,
}: ViewContext): TemplateResult | typeof nothing {
  const currentUser = dataLayer.derived.$currentUser.get();
  if (!currentUser) return nothing;
  return floatingComposeButtonTemplate({
    onClick: () => void postComposerService?.composePost({ currentUser }),
  });
}
