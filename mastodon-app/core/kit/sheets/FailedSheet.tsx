import { t } from "../../i18n/t.ts";
import { TryAgain } from "../TryAgain.tsx";
import { Sheet } from "./Sheet.tsx";

/** Lies where a sheet could not be shown. */
export const FailedSheet = ({ onRetry, onClose }: { onRetry: () => void; onClose?: () => void }) => (
  <Sheet title={t("Error")} onClose={onClose}>
    <TryAgain onRetry={onRetry} />
  </Sheet>
);
