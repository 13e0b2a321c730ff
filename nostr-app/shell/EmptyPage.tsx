import { ChevronLeft } from "lucide-react";
import { type Ref, useImperativeHandle, useRef } from "react";
import { useMessages } from "../providers/hooks/useMessages.ts";
import { Button } from "../ui/controls/Button.tsx";
import type { PageHandle } from "../ui/navigation/PrimaryPageContext.ts";
import { useSecondaryPage } from "../ui/navigation/SecondaryPageContext.ts";
import "./EmptyPage.css";

interface EmptyPageProps {
  /** A message key. */
  title: string;
  ref?: Ref<PageHandle>;
  isSecondary?: boolean;
}

/** Holds the place of a page that this client doesn't have. */
function EmptyPage({ title, ref, isSecondary = false }: EmptyPageProps) {
  const t = useMessages();
  const { pop } = useSecondaryPage();
  const top = useRef<HTMLElement>(null);
  useImperativeHandle(ref, () => ({
    scrollToTop: (behavior = "smooth") => top.current?.scrollIntoView({ behavior }),
  }));
  return (
    <header ref={top} className="empty-page-bar">
      {isSecondary && (
        <Button variant="ghost" size="titlebar-icon" aria-label={t("back")} onClick={() => pop()}>
          <ChevronLeft aria-hidden />
        </Button>
      )}
      <h1>{t(title)}</h1>
    </header>
  );
}

export const emptyPrimaryPage =
  (title: string) =>
  ({ ref }: { ref?: Ref<PageHandle> }) => <EmptyPage title={title} ref={ref} />;

export const emptySecondaryPage =
  (title: string) =>
  ({ ref }: { ref?: Ref<PageHandle> }) => <EmptyPage title={title} ref={ref} isSecondary />;
