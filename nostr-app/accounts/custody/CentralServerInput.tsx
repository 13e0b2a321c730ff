import { useMessages } from "../../providers/hooks/useMessages.ts";
import { TextField } from "../forms/TextField.tsx";
import "./CustodyOptions.css";

export interface CentralServerInputProps {
  central: string;
  onCentralChange: (central: string) => void;
  disabled?: boolean;
}

export function CentralServerInput({ central, onCentralChange, disabled }: CentralServerInputProps) {
  const t = useMessages();
  return (
    <TextField
      label={
        <>
          {t("Central server")}
          <small className="custody-hint">
            {t(
              "The coordinator that verifies your Google sign-in and relays signing requests to the operators.",
            )}
          </small>
        </>
      }
      placeholder="https://..."
      inputMode="url"
      value={central}
      onChange={onCentralChange}
      disabled={disabled}
    />
  );
}
