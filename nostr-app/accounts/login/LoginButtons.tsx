import { LoaderCircle } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";

/** The end of every login form. */
export function LoginButtons({ back, isBusy = false }: { back: () => void; isBusy?: boolean }) {
  const t = useMessages();
  return (
    <>
      <Button variant="secondary" onClick={back}>
        {t("Back")}
      </Button>
      <Button type="submit" disabled={isBusy}>
        {isBusy && <LoaderCircle className="form-status-spinner" aria-hidden />}
        {t("Login")}
      </Button>
    </>
  );
}
