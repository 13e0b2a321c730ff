import { nothing, type TemplateResult } from "lit-html";
import type { ViewContext } from "../../viewContext.ts";
import { floatingComposeButtonTemplate } from "./floatingComposeButton.ts";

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
