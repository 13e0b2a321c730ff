import type { ComponentChildren } from "preact";
import { useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { settings as site } from "../../settings.ts";
import { RichText } from "../i18n/RichText.tsx";
import { type Message, msg, t } from "../i18n/t.ts";
import { RelativeTime } from "../kit/dates/RelativeTime.tsx";
import { Logo } from "../kit/Logo.tsx";
import { Link } from "../kit/links/Link.tsx";
import { Sheet } from "../kit/sheets/Sheet.tsx";
import { showToastNotice } from "../kit/toasts/showToastNotice.ts";
import { LangSelector } from "../login/LangSelector.tsx";
import { applyTheme, getTextSize, getTheme, type Theme } from "../start/appearance.ts";
import { useLoggedIn } from "../start/loggedIn.ts";
import { getScreen } from "../start/screens.ts";
import { type Settings, states } from "../state/states.ts";
import { store } from "../storage/store.ts";
import { opensElsewhere } from "../util/opensElsewhere.ts";
import { AccountLink, MakerLine, ServiceName, SiteLink, SiteLinks } from "./Credits.tsx";
import "./InstallButton.ts";
import { PostingSection } from "./PostingSection.tsx";
import { PushNotificationsSection } from "./PushNotificationsSection.tsx";
import { TextSizeControl } from "./TextSizeControl.tsx";
import { TranslationSettings } from "./TranslationSettings.tsx";
import { getVersionText } from "./version.ts";
import "./SettingsSheet.css";

const THEMES: [theme: Theme, label: Message][] = [
  ["light", msg("Light")],
  ["dark", msg("Dark")],
  ["auto", msg("Auto")],
];

type SwitchName = {
  [Name in keyof Settings]: Settings[Name] extends boolean ? Name : never;
}[keyof Settings];

interface SwitchProps {
  name: SwitchName;
  /** The setting says the opposite of the text. */
  isReversed?: boolean;
  disabled?: boolean;
  note?: ComponentChildren;
  children: ComponentChildren;
}

function Switch({ name, isReversed = false, disabled, note, children }: SwitchProps) {
  const { settings } = useSnapshot(states);
  return (
    <li>
      <label class="setting">
        <span>{children}</span>
        <input
          type="checkbox"
          class="switch"
          checked={settings[name] !== isReversed}
          disabled={disabled}
          onChange={({ currentTarget }) => {
            states.settings[name] = currentTarget.checked !== isReversed;
            if (name === "contentTranslation" && !currentTarget.checked) {
              states.settings.contentTranslationTargetLanguage = null;
            }
          }}
        />
      </label>
      {note && (
        <p class="setting-note">
          <small>{note}</small>
        </p>
      )}
    </li>
  );
}

function ThemeChoice() {
  const [theme, setTheme] = useState(getTheme);

  function choose(chosen: Theme) {
    applyTheme(chosen);
    setTheme(chosen);
    if (chosen === "auto") store.local.del("theme");
    else store.local.set("theme", chosen);
  }

  return (
    <fieldset class="tabs" aria-label={t("Appearance")}>
      {THEMES.map(([value, label]) => (
        <label key={value}>
          <input
            type="radio"
            name="theme"
            value={value}
            checked={theme === value}
            onChange={() => choose(value)}
          />
          {t(label)}
        </label>
      ))}
    </fieldset>
  );
}

function Experiments({ isLoggedIn, onClose }: { isLoggedIn: boolean; onClose?: () => void }) {
  const { settings } = useSnapshot(states);
  return (
    <>
      <h3>{t("Experiments")}</h3>
      <ul>
        <Switch name="autoRefresh">{t("Auto refresh timeline posts")}</Switch>
        <Switch name="boostsCarousel">{t("Boosts carousel")}</Switch>
        {site.MIRELO_PARLON_INSTANCES && (
          <>
            <Switch name="contentTranslation">{t("Post translation")}</Switch>
            <li>
              <TranslationSettings />
            </li>
            <Switch
              name="contentTranslationAutoInline"
              disabled={!settings.contentTranslation}
              note={
                <RichText
                  text="Automatically show translation for posts in timeline. Only works for <0>short</0> posts without content warning, media and poll."
                  components={[<b key="0" />]}
                />
              }
            >
              {t("Auto inline translation")}
            </Switch>
          </>
        )}
        {isLoggedIn && getScreen("Following2") && (
          <Switch
            name="paginatedTimeline"
            note={t(
              "Manual pagination of timeline posts instead of infinite scrolling. Only works for Home/Following timeline for now. Auto refresh and boosts carousel will not work when this is enabled.",
            )}
          >
            {t("Paginated timeline (beta)")}
          </Switch>
        )}
        {site.MIRELO_GIPHY_API_KEY && isLoggedIn && (
          <Switch
            name="composerGIFPicker"
            note={
              <RichText
                text="Note: This feature uses external GIF search service, powered by <0>GIPHY</0>. G-rated (suitable for viewing by all ages), tracking parameters are stripped, referrer information is omitted from requests, but search queries and IP address information will still reach their servers."
                components={[
                  <a
                    key="0"
                    class="text-link"
                    href="https://developers.giphy.com/"
                    target="_blank"
                    rel="noopener noreferrer"
                  />,
                ]}
              />
            }
          >
            {t("GIF Picker for composer")}
          </Switch>
        )}
        {site.MIRELO_FERROWIN_URL && isLoggedIn && (
          <Switch
            name="mediaAltGenerator"
            note={
              <>
                {t("Only for new images while composing new posts.")}{" "}
                <RichText
                  text="Note: This feature uses external AI service, powered by <0>ferrowin</0>. May not work well. Only for images and in English."
                  components={[<ServiceName key="service" to={site.MIRELO_FERROWIN_PROJECT_URL} />]}
                />
              </>
            }
          >
            {t("Image description generator")}
          </Switch>
        )}
        {isLoggedIn && (
          <Switch
            name="shortcutSettingsCloudImportExport"
            note={
              <>
                {t("Very experimental. Stored in your own profile’s notes.")}{" "}
                {t("Note: This feature uses currently-logged-in server API.")}
              </>
            }
          >
            {t('"Cloud" import/export for shortcuts settings')}
          </Switch>
        )}
        <Switch
          name="cloakMode"
          note={t("Replace text as blocks, useful when taking screenshots, for privacy reasons.")}
        >
          <RichText
            text="Cloak mode <0>(<1>Text</1> → <2>████</2>)</0>"
            components={[<span key="0" class="insignificant" />, <samp key="1" />, <samp key="2" />]}
          />
        </Switch>
      </ul>
      <p class="settings-buttons">
        {isLoggedIn && (
          <button
            type="button"
            class="btn"
            onClick={() => {
              states.showDrafts = true;
              states.showSettings = false;
            }}
          >
            {t("Unsent drafts")}
          </button>
        )}
        <Link to="/yip" class="btn" onClick={(event) => opensElsewhere(event) || onClose?.()}>
          {t("Year in Posts")}
        </Link>
        <button-install>
          <button type="button" class="btn">
            {t("Install {CLIENT_NAME}", { CLIENT_NAME: site.MIRELO_CLIENT_NAME })}
          </button>
        </button-install>
      </p>
    </>
  );
}

async function copyVersion({ currentTarget }: { currentTarget: HTMLInputElement }): Promise<void> {
  currentTarget.select();
  try {
    await navigator.clipboard.writeText(currentTarget.value);
    showToastNotice(t("Version string copied"));
  } catch {
    showToastNotice(t("Unable to copy version string"));
  }
}

function About() {
  const { MIRELO_CLIENT_NAME: name, MIRELO_CLIENT_ACCOUNT: account, MIRELO_WEBSITE: website } = site;
  const version = getVersionText();
  const { BUILD_DATE: buildDate, COMMIT_HASH: commit } = import.meta.env;
  const age = buildDate && <RelativeTime datetime={new Date(buildDate)} />;
  const source = site.MIRELO_SOURCE_URL?.replace(/\/$/, "");
  return (
    <>
      <h3>{t("About")}</h3>
      <section class="settings-about">
        <Logo size={64} />
        <div>
          <b>{account ? <AccountLink account={account}>{name}</AccountLink> : name}</b>
          <br />
          <MakerLine />
        </div>
      </section>
      <p>
        <SiteLinks />
      </p>
      {website && (
        <p class="insignificant">
          <RichText
            text="<0>Site:</0> {0}"
            values={[website.replace(/^https?:\/\//, "").replace(/\/$/, "")]}
            components={[<span key="0" />]}
          />
        </p>
      )}
      {version && (
        <p class="insignificant">
          <label>
            {t("Version:")}{" "}
            <input
              type="text"
              class="version-string"
              dir="ltr"
              readOnly
              size={18}
              value={version}
              onClick={copyVersion}
            />
          </label>{" "}
          {age && (
            <span>
              ({source && commit ? <SiteLink to={`${source}/commit/${commit}`}>{age}</SiteLink> : age})
            </span>
          )}
        </p>
      )}
    </>
  );
}

/** What the client looks like and does, here and on the user's server. */
export function SettingsSheet({ onClose }: { onClose?: () => void }) {
  const isLoggedIn = useLoggedIn();
  const textSize = getTextSize();
  return (
    <Sheet
      id="settings-container"
      title={t("Settings")}
      onClose={onClose}
      style={{ "--current-text-size": `${textSize}px` }}
    >
      <ul>
        <li class="setting">
          <span>{t("Appearance")}</span>
          <ThemeChoice />
        </li>
        <li class="setting">
          <span>{t("Text size")}</span>
          <TextSizeControl currentTextSize={textSize} />
        </li>
        <li class="setting">
          <span>
            {t("Display language")}{" "}
            <small>
              <SiteLink to={site.MIRELO_TRANSLATIONS_URL}>{t("Volunteer translations")}</SiteLink>
            </small>
          </span>
          <LangSelector />
        </li>
        <Switch name="autoHideBars" isReversed>
          {t("Keep navigation bars visible while scrolling")}
        </Switch>
      </ul>
      {isLoggedIn && (
        <>
          <PostingSection />
          <h3>{t("Wellbeing")}</h3>
          <ul>
            <Switch name="hideTrendingTimeline">{t("Hide Trending timeline")}</Switch>
            <Switch name="hideLocalTimeline">{t("Hide Local timeline")}</Switch>
            <Switch name="hideFederatedTimeline">{t("Hide Federated timeline")}</Switch>
          </ul>
        </>
      )}
      <Experiments isLoggedIn={isLoggedIn} onClose={onClose} />
      {isLoggedIn && <PushNotificationsSection onClose={onClose} />}
      <About />
    </Sheet>
  );
}
