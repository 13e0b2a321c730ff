import { Download, Upload } from "lucide-react";
import { type ChangeEvent, useRef, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toast } from "../../providers/toast.ts";
import { indexedDbService } from "../../services/singletons.ts";
import { downloadTextFile } from "../../services/util/downloadTextFile.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { dmService } from "../services.ts";
import { getExportFileName, readChatHistory, writeChatHistory } from "./chatHistoryFile.ts";
import "../setup/DmSettings.css";

/** Saves the messages of this device to a file, and reads such a file. */
export function ChatHistoryBackup({ accountPubkey }: { accountPubkey: string }) {
  const t = useMessages();
  const input = useRef<HTMLInputElement>(null);
  const [running, setRunning] = useState<"export" | "import" | null>(null);

  async function handleExport() {
    setRunning("export");
    try {
      const messages = await indexedDbService.getAllDmMessagesForAccount(accountPubkey);
      const conversations = await indexedDbService.getAllDmConversations(accountPubkey);
      const { text, count } = writeChatHistory(accountPubkey, messages, conversations);
      if (count === 0) {
        toast.info(t("No messages to export"));
        return;
      }
      downloadTextFile(getExportFileName(new Date()), text, "application/jsonl");
      toast.success(t("Exported {{count}} messages", { count }));
    } catch (error) {
      console.error("Failed to export chat history:", error);
      toast.error(t("Failed to export chat history"));
    } finally {
      setRunning(null);
    }
  }

  async function handleImport({ target }: ChangeEvent<HTMLInputElement>) {
    const [file] = target.files ?? [];
    if (!file) return;
    setRunning("import");
    try {
      const { messages, skippedCount } = readChatHistory(await file.text());
      if (messages.length === 0) {
        toast.error(t("No valid messages found in file"));
        return;
      }
      const count = await dmService.importMessages(accountPubkey, messages);
      if (count === 0) toast.error(t("None of the messages in this file belong to this account"));
      else if (skippedCount === 0) toast.success(t("Imported {{count}} messages", { count }));
      else {
        const values = { count, errors: skippedCount };
        toast.warning(t("Imported {{count}} messages, {{errors}} lines skipped", values));
      }
    } catch (error) {
      console.error("Failed to import chat history:", error);
      toast.error(t("Failed to import chat history"));
    } finally {
      setRunning(null);
      // So that the same file can be chosen again.
      target.value = "";
    }
  }

  return (
    <section className="dm-settings-section">
      <h3>{t("Chat History")}</h3>
      <p>
        {t(
          "Export your chat history as a backup file, or import a previously exported file to restore messages.",
        )}
      </p>
      <div className="dm-settings-buttons">
        <Button variant="outline" disabled={running === "export"} onClick={handleExport}>
          {running === "export" ? <Spinner /> : <Download aria-hidden />}
          {t("Export")}
        </Button>
        <Button variant="outline" disabled={running === "import"} onClick={() => input.current?.click()}>
          {running === "import" ? <Spinner /> : <Upload aria-hidden />}
          {t("Import")}
        </Button>
      </div>
      <input ref={input} type="file" accept=".jsonl" hidden onChange={handleImport} />
    </section>
  );
}
