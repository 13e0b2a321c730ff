import type { Ref } from "react";
import { useMessages } from "../providers/hooks/useMessages.ts";
import type { PageHandle, PrimaryPageName } from "../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../ui/navigation/PrimaryPageLayout.tsx";
import { SecondaryPageLayout } from "../ui/navigation/SecondaryPageLayout.tsx";

interface EmptyPrimaryPageProps {
  ref?: Ref<PageHandle> | undefined;
  pageName: PrimaryPageName;
  /** A message key. */
  title: string;
}

function EmptyPrimaryPage({ title, ...props }: EmptyPrimaryPageProps) {
  const t = useMessages();
  return <PrimaryPageLayout {...props} title={t(title)} />;
}

interface EmptySecondaryPageProps {
  ref?: Ref<PageHandle> | undefined;
  index: number;
  title: string;
}

function EmptySecondaryPage({ title, ...props }: EmptySecondaryPageProps) {
  const t = useMessages();
  return <SecondaryPageLayout {...props} title={t(title)} />;
}

/** Hold the places of pages that this client doesn't have. */
export const emptyPrimaryPage =
  (pageName: PrimaryPageName, title: string) =>
  ({ ref }: Pick<EmptyPrimaryPageProps, "ref">) => (
    <EmptyPrimaryPage ref={ref} pageName={pageName} title={title} />
  );
export const emptySecondaryPage =
  (title: string) =>
  ({ ref, index }: Omit<EmptySecondaryPageProps, "title">) => (
    <EmptySecondaryPage ref={ref} index={index} title={title} />
  );
