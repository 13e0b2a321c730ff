import type { RefObject } from "preact";
import { useEffect } from "preact/hooks";
import { htmlToText } from "../../core/content/htmlToText.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import { attachFiles } from "./prepareMediaFiles.ts";

const listFiles = (data: DataTransfer | null) =>
  [...(data?.items ?? [])].flatMap((item) => (item.kind === "file" ? (item.getAsFile() ?? []) : []));

/** Attaches what is pasted or dropped anywhere in the window, while the composer is what one is working on. */
export function useFileDrops(form: ComposeForm, composer: RefObject<HTMLElement>): void {
  useEffect(() => {
    /** What is minimised or lies under another sheet is inert. */
    const isBusy = () =>
      form.state.loadState === "loading" || !form.isFilled || Boolean(composer.current?.closest("[inert]"));

    function take(event: Event, data: DataTransfer | null) {
      const files = listFiles(data);
      if (files.length === 0) return;
      const isDrop = event.type === "drop";
      // The browser would open a dropped file in place of the page.
      if (isDrop) event.preventDefault();
      if (isBusy()) return;
      event.preventDefault();
      event.stopPropagation();
      void attachFiles(form, files);
    }
    const handlePaste = (event: ClipboardEvent) => {
      const { clipboardData: data } = event;
      // Office programs put a picture of the text beside it. With a copied picture some browsers give its address, but
      // no words that are formatted.
      const isText = data?.getData("text/plain") && htmlToText(data.getData("text/html"));
      if (!isText) take(event, data);
    };
    const handleDrop = (event: DragEvent) => take(event, event.dataTransfer);
    const handleDragOver = (event: DragEvent) => {
      if (event.dataTransfer?.types.includes("Files")) event.preventDefault();
    };
    addEventListener("paste", handlePaste);
    addEventListener("drop", handleDrop);
    addEventListener("dragover", handleDragOver);
    return () => {
      removeEventListener("paste", handlePaste);
      removeEventListener("drop", handleDrop);
      removeEventListener("dragover", handleDragOver);
    };
  }, [form, composer]);
}
