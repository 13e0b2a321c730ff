import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import type { StoredStatus } from "../../core/state/states.ts";
import { StatusView } from "./StatusView.tsx";
import { showVersion } from "./showVersion.ts";

export interface EditHistoryModalProps {
  status: StoredStatus;
  instance?: string;
  fetchStatusHistory: () => Promise<readonly mastodon.v1.StatusEdit[]>;
  onClose: () => void;
}

/** Every version of an edited post. */
export function EditHistoryModal({ status, instance, fetchStatusHistory, onClose }: EditHistoryModalProps) {
  const [versions, setVersions] = useState<readonly mastodon.v1.StatusEdit[]>([]);
  const [state, setState] = useState<"default" | "loading" | "error">("loading");

  useEffect(() => {
    fetchStatusHistory().then(
      (found) => {
        setVersions(found);
        setState("default");
      },
      () => setState("error"),
    );
  }, []);

  return (
    <ModalSheet onClose={onClose}>
      <Sheet id="edit-history" title={t("Edit History")} onClose={onClose}>
        {state === "error" && <p class="state">{t("Failed to load history")}</p>}
        {state === "loading" && (
          <p class="state">
            <Loader isAnswer /> {t("Loading…")}
          </p>
        )}
        <ol class="edit-versions">
          {versions.map((version) => (
            <li key={version.createdAt}>
              <h3>
                <time dateTime={version.createdAt}>
                  {niceDateTime(version.createdAt, { formatOpts: { weekday: "short", second: "numeric" } })}
                </time>
              </h3>
              <StatusView
                status={{ ...showVersion(status, version), id: `${status.id}-${version.createdAt}` }}
                instance={instance}
                size="s"
                withinContext
                readOnly
                previewMode
              />
            </li>
          ))}
        </ol>
      </Sheet>
    </ModalSheet>
  );
}
