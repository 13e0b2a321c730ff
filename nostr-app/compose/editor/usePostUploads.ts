import { useEffect, useMemo, useState } from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";

export interface PostUpload {
  id: number;
  file: File;
  /** Percent. */
  progress: number;
  cancel: () => void;
}

let lastId = 0;

/** The uploads that belong to a post. They end with its editor. */
export function usePostUploads() {
  const [uploads, setUploads] = useState<PostUpload[]>([]);
  const getUploads = useLatest(uploads);
  const handlers = useMemo(() => {
    const remove = (file: File) => setUploads((all) => all.filter((upload) => upload.file !== file));
    return {
      onUploadStart(file: File, cancelUpload: () => void): void {
        const cancel = () => {
          cancelUpload();
          remove(file);
        };
        setUploads((all) => [...all, { id: ++lastId, file, progress: 0, cancel }]);
      },
      onUploadProgress: (file: File, progress: number): void =>
        setUploads((all) => all.map((upload) => (upload.file === file ? { ...upload, progress } : upload))),
      onUploadEnd: remove,
    };
  }, []);
  useEffect(
    () => () => {
      for (const { cancel } of getUploads()) cancel();
    },
    [getUploads],
  );
  return { uploads, handlers };
}
