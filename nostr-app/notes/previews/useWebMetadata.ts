import { useEffect, useState } from "react";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { isInsecureUrl } from "../../services/util/urlTests.ts";
import { type WebMetadata, webService } from "./webService.ts";

const NOTHING_KNOWN: WebMetadata = {};

/** What a web page says of itself, asked only while `enabled`. */
export function useWebMetadata(url: string, enabled = true): { metadata: WebMetadata; isLoading: boolean } {
  const { allowInsecureConnection } = useUserPreferences();
  const isAsked = enabled && (allowInsecureConnection || !isInsecureUrl(url));
  const [answer, setAnswer] = useState<{ url: string; metadata: WebMetadata }>();

  useEffect(() => {
    if (!isAsked) return;
    let isWanted = true;
    webService.fetchWebMetadata(url).then((metadata) => {
      if (isWanted) setAnswer({ url, metadata });
    });
    return () => {
      isWanted = false;
    };
  }, [url, isAsked]);

  if (!isAsked) return { metadata: NOTHING_KNOWN, isLoading: false };
  return answer?.url === url
    ? { metadata: answer.metadata, isLoading: false }
    : { metadata: NOTHING_KNOWN, isLoading: true };
}
