import { useCallback, useEffect, useRef, useState } from "react";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { resolveImageUrl } from "../../services/resolveImageUrl.ts";
import { imageUrlResolver } from "../../services/singletons.ts";
import { LatestRun } from "../../services/util/latestRun.ts";
import { hasComeOnlineSince, listenOnline } from "../../services/util/online.ts";

interface ImageAddress {
  url: string | undefined;
  error: boolean;
}

/** From where a displayed picture loads. Only one with a known author has other places to fall back to. */
export function useImageUrl(mediaUrl: string, pubkey?: string) {
  const { allowInsecureConnection } = useUserPreferences();
  const source = [mediaUrl, pubkey, allowInsecureConnection].join(" ");
  const createState = () => ({ source, ...resolveImageUrl(mediaUrl, pubkey, allowInsecureConnection) });
  const [state, setState] = useState(createState);
  // In the same drawing, or one user's picture shows at another's name.
  if (state.source !== source) setState(createState());
  const [searches] = useState(() => new LatestRun());
  const firstFailureMs = useRef(Number.POSITIVE_INFINITY);
  const { url, error } = state;

  const start = useCallback(() => {
    firstFailureMs.current = Number.POSITIVE_INFINITY;
    const first = resolveImageUrl(mediaUrl, pubkey, allowInsecureConnection);
    const next: ImageAddress =
      pubkey && !first.error ? { url: imageUrlResolver.getValidUrl(mediaUrl, pubkey), error: false } : first;
    setState((current) =>
      current.url === next.url && current.error === next.error ? current : { source, ...next },
    );
  }, [mediaUrl, pubkey, allowInsecureConnection, source]);

  useEffect(() => {
    start();
    // Ends a search for the picture that stood here before.
    return () => void searches.run(async () => {});
  }, [start, searches]);

  useEffect(() => {
    if (!error) return;
    // The network may have come back while other places were still tried.
    if (hasComeOnlineSince(firstFailureMs.current)) return start();
    return listenOnline(start);
  }, [error, start]);

  async function handleError() {
    firstFailureMs.current = Math.min(firstFailureMs.current, performance.now());
    const failedUrl = url ?? mediaUrl;
    const next = await searches.run(async () => ({
      url: pubkey ? await imageUrlResolver.tryNextUrl(mediaUrl, failedUrl) : undefined,
    }));
    if (next) setState({ source, url: next.url ?? url, error: next.url === undefined });
  }

  const markSuccess = () => imageUrlResolver.markAsSuccess(mediaUrl, url ?? mediaUrl);

  return { url, error, handleError, markSuccess };
}
