import { useEffect, useRef, useState } from "preact/hooks";
import { settings } from "../../settings.ts";
import { t } from "../i18n/t.ts";
import { Loader } from "../kit/Loader.tsx";
import { Logo } from "../kit/Logo.tsx";
import { Link } from "../kit/links/Link.tsx";
import { navigate, useSearchParams } from "../kit/links/router.tsx";
import { useTitle } from "../kit/useTitle.ts";
import { type AccountRecord, setCurrentAccountID } from "../storage/accounts.ts";
import { store } from "../storage/store.ts";
import { LatestRun } from "../util/latestRun.ts";
import { openAuthPopup, watchAuthPopup, watchOtherSignIns } from "./authPopup.ts";
import { beginSignIn, RegistrationRefusedError } from "./beginSignIn.ts";
import { chooseServer } from "./chooseServer.ts";
import { loadKnownServers } from "./knownServers.ts";
import { LangSelector } from "./LangSelector.tsx";
import { takeBeginning } from "./verifier.ts";
import "./Login.css";

const SERVER_DIRECTORY = "https://joinmastodon.org/servers";

type State = "default" | "loading" | "error";

/** Only an ordinary web page can get a message from its pop-up that nobody else reads. */
const canUsePopup = () => /^https?:$/.test(location.protocol);

/**
 * Loads this page with the code, as if the server had sent the browser back here. Going back later leads past the form,
 * which is done with.
 */
function returnWithCode(code: string): void {
  location.replace(`${location.origin}${location.pathname}?code=${encodeURIComponent(code)}`);
}

/** Loads this page for an account that has been signed in beside it. */
function followSignIn({ info, instanceURL }: AccountRecord): void {
  setCurrentAccountID(info.id, instanceURL);
  const route = store.session.get("loginRedirect") ?? "/";
  store.session.del("loginRedirect");
  history.replaceState(null, "", `${location.pathname}#${route}`);
  location.reload();
}

/** Where somebody names their server; the password is asked for there. */
export function Login() {
  useTitle(t("Log in"), "/login");
  const [query] = useSearchParams();
  const [text, setText] = useState(
    query.get("instance") ?? store.local.get("instanceURL")?.toLowerCase() ?? "",
  );
  const [servers, setServers] = useState<string[]>([]);
  const [state, setState] = useState<State>("default");
  const attempts = useRef(new LatestRun()).current;
  const stopWatching = useRef<() => void>();
  const { suggestions, chosen } = chooseServer(text, servers);

  useEffect(() => {
    void loadKnownServers().then(setServers);
    // Links from elsewhere can name any server; the user sees its name first.
    if (query.has("submit") && query.get("instance") === settings.MIRELO_DEFAULT_INSTANCE) {
      // Going back from the server's page leads here again, and must not lead away at once.
      const rest = new URLSearchParams(query);
      rest.delete("submit");
      navigate(`/login?${rest}`, { replace: true });
      void signIn(chosen);
    }
    return () => {
      attempts.close();
      stopWatching.current?.();
    };
  }, []);

  async function signIn(server: string | undefined) {
    if (!server || state === "loading") return;
    stopWatching.current?.();
    setState("loading");
    try {
      const address = await attempts.run(() => beginSignIn(server));
      if (!address) return;
      const popup = canUsePopup() ? openAuthPopup(address) : null;
      if (popup) {
        stopWatching.current = watchAuthPopup(popup, returnWithCode, () => {
          setState("error");
          // Given up, unless the pop-up goes on by itself: that has a copy of its own.
          takeBeginning();
          stopWatching.current = watchOtherSignIns(followSignIn);
        });
      } else location.href = address;
      setState("default");
    } catch (error) {
      if (error instanceof RegistrationRefusedError) {
        alert(t("Failed to register application"));
        setState("default");
      } else {
        console.error("[login]", error);
        setState("error");
      }
    }
  }

  function handleSubmit(event: Event) {
    event.preventDefault();
    void signIn(chosen);
  }

  const isLoading = state === "loading";
  return (
    <main id="login" class="front-page">
      <form class="front-card" onSubmit={handleSubmit}>
        <h1>
          <Logo size={80} />
          <br />
          {t("Log in")}
        </h1>
        <label class="login-server">
          <span>{t("Server")}</span>
          <input
            id="instanceURL"
            name="instanceURL"
            type="text"
            required
            value={text}
            disabled={isLoading}
            placeholder={t("server domain")}
            autocorrect="off"
            autocapitalize="off"
            autocomplete="off"
            spellcheck={false}
            enterkeyhint="go"
            dir="auto"
            onInput={({ currentTarget }) => setText(currentTarget.value)}
          />
        </label>
        {suggestions.length > 0 ? (
          <ul id="instances-suggestions">
            {suggestions.map((server) => (
              <li key={server}>
                <button
                  type="button"
                  class="btn small"
                  disabled={isLoading}
                  onClick={() => void signIn(server)}
                >
                  {server}
                </button>
              </li>
            ))}
          </ul>
        ) : (
          <p id="instances-eg" class="insignificant">
            {t("e.g. “mastodon.social”")}
          </p>
        )}
        {state === "error" && (
          <p class="login-error" role="alert">
            {t("Failed to log in. Please try again or try another server.")}
          </p>
        )}
        <button type="submit" class="btn primary login-submit" disabled={isLoading || !text || !chosen}>
          {chosen
            ? t("Continue with {selectedInstanceText}", { selectedInstanceText: chosen })
            : t("Continue")}
        </button>
        <Loader hidden={!isLoading} />
        <footer class="front-foot">
          {!settings.MIRELO_DEFAULT_INSTANCE && (
            <a class="text-link" href={SERVER_DIRECTORY} target="_blank" rel="noopener">
              {t("Don't have an account? Create one!")}
            </a>
          )}
          <Link class="text-link" to="/">
            {t("Go home")}
          </Link>
          <LangSelector />
        </footer>
      </form>
    </main>
  );
}
