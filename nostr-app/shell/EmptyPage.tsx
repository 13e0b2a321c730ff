import type { Ref } from "react";
import { useMessages } from "../providers/hooks/useMessages.ts";
import type { PageHandle } from "../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../ui/navigation/SecondaryPageLayout.tsx";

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
export const emptySecondaryPage =
  (title: string) =>
  ({ ref, index }: Omit<EmptySecondaryPageProps, "title">) => (
    <EmptySecondaryPage ref={ref} index={index} title={title} />
  );
