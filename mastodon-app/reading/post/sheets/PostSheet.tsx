/*
 * Picks the sheet that a post's menu asked for by name and draws it in a modal. The sheets come
 * through dynamic imports, and closing goes through one guarded onClose that they and the modal
 * share. Saving quote settings can outlast the sheet, which is why the guard is needed.
 */
import { useEffect, useRef } from "preact/hooks";
import { getQuotePolicy } from "../../../core/api/features.ts";
import { lazySheet } from "../../../core/kit/sheets/lazySheet.tsx";
import { ModalSheet } from "../../../core/kit/sheets/ModalSheet.tsx";
import { type StoredStatus, states } from "../../../core/state/states.ts";

/**
 * The import sits inside a function, so the sheet's code is not requested just because this module
 * loads.
 */
const EmbedModal = lazySheet(async () => (await import("./EmbedModal.tsx")).EmbedModal);
const QuoteChainModal = lazySheet(async () => (await import("./QuoteChainModal.tsx")).QuoteChainModal);
const QuotesModal = lazySheet(async () => (await import("./QuotesModal.tsx")).QuotesModal);
const QuoteSettingsSheet = lazySheet(
  async () => (await import("./QuoteSettingsSheet.tsx")).QuoteSettingsSheet,
);

/** What a post's menu opens over the page. */
export type PostSheetName = "embed" | "quoteChain" | "quotes" | "quoteSettings";

export interface PostSheetProps {
  name: PostSheetName;
  post: StoredStatus;
  instance: string;
  keepStored: () => void;
  onClose: () => void;
}

/**
 * Posts without the field are read as null, which leaves the answer for them to getQuotePolicy.
 * The cast is there because the type of stored posts doesn't carry the field.
 */
export const readQuotePolicy = (post: StoredStatus) =>
  getQuotePolicy(
    "quoteApproval" in post ? (post.quoteApproval as Parameters<typeof getQuotePolicy>[0]) : null,
  );

export function PostSheet({ name, post, instance, keepStored, ...props }: PostSheetProps) {
  // A ref and not state: a callback kept from an earlier render must see the present value, and
  // changing it needs no redraw. The effect's cleanup sets it to false on unmount.
  const isOpen = useRef(true);
  useEffect(
    () => () => {
      isOpen.current = false;
    },
    [],
  );
  /** A late answer must not close the sheet that was opened next. */
  const onClose = () => {
    if (isOpen.current) props.onClose();
  };
  // The two quote lists fetch by id, so they get no post object.
  const place = { statusId: post.id, instance, onClose };
  return (
    <ModalSheet onClose={onClose}>
      {name === "embed" && <EmbedModal post={post} instance={instance} onClose={onClose} />}
      {name === "quoteChain" && <QuoteChainModal {...place} />}
      {name === "quotes" && <QuotesModal {...place} />}
      {name === "quoteSettings" && (
        <QuoteSettingsSheet
          post={post}
          currentPolicy={readQuotePolicy(post)}
          keepStored={keepStored}
          onClose={() => {
            // The guard covers only the closing. After a late save the counter still goes up,
            // though the sheet is gone.
            onClose();
            states.reloadStatusPage++;
          }}
        />
      )}
    </ModalSheet>
  );
}
