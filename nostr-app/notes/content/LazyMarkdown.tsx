import type { ComponentProps, ReactNode } from "react";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import type { MarkdownContent } from "../markdown/MarkdownContent.tsx";

/** Enough to fill the place until the rest can be drawn. */
const PENDING_LENGTH = 1000;

let loadedView: typeof MarkdownContent | undefined;

async function loadView(): Promise<typeof MarkdownContent> {
  loadedView ??= (await fetchCode(() => import("../markdown/MarkdownContent.tsx"))).MarkdownContent;
  return loadedView;
}

interface LazyMarkdownProps extends ComponentProps<typeof MarkdownContent> {
  /** The same text without its form, for readers whom the code for Markdown doesn't reach. */
  fallback: ReactNode;
}

/** Most people's notes need no Markdown, so its code comes with the first that does. */
export function LazyMarkdown({ fallback, ...props }: LazyMarkdownProps) {
  const { value: View = loadedView, error } = useLookup(loadedView ? undefined : "code", loadView);
  if (View) return <View {...props} />;
  return error ? fallback : <div className="content-pending">{props.content.slice(0, PENDING_LENGTH)}</div>;
}
