import type { Ref } from "react";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { AccountPanel } from "./AccountPanel.tsx";

/** The user's account, and what one can do with it. */
export const MePage = ({ ref }: { ref?: Ref<PageHandle> | undefined }) => (
  <PrimaryPageLayout ref={ref} pageName="me" hideTitlebarBottomBorder>
    <AccountPanel />
  </PrimaryPageLayout>
);
