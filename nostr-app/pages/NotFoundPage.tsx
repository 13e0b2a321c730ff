import type { Ref } from "react";
import { NotFound } from "../ui/NotFound.tsx";
import type { PageHandle } from "../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../ui/navigation/SecondaryPageLayout.tsx";

interface NotFoundPageProps {
  ref?: Ref<PageHandle> | undefined;
  index: number;
}

export const NotFoundPage = (props: NotFoundPageProps) => (
  <SecondaryPageLayout {...props} hideBackButton>
    <NotFound />
  </SecondaryPageLayout>
);
