import { settings } from "../../settings.ts";
import { RichText } from "../i18n/RichText.tsx";
import { msg, t } from "../i18n/t.ts";
import { Logo } from "../kit/Logo.tsx";
import { Link } from "../kit/links/Link.tsx";
import { useTitle } from "../kit/useTitle.ts";
import { CreditLine } from "../settings/Credits.tsx";
import { getVersionText } from "../settings/version.ts";
import { LangSelector } from "./LangSelector.tsx";
import "./Login.css";
import "./Welcome.css";

const SIGN_UP = msg("Sign up", "e-RpCP");

const FEATURES = [
  {
    picture: "boosts-carousel",
    size: [400, 303],
    alt: msg("Screenshot of Boosts Carousel", "S5cYrQ"),
    title: msg("Boosts Carousel", "Tu-sCN"),
    text: msg("Visually separate original posts and re-shared posts (boosted posts).", "e2uVlo"),
  },
  {
    picture: "catch-up",
    size: [600, 450],
    alt: msg("Screenshot of Catch-up", "LUnwPh"),
    title: msg("Catch-up", "xrl8fj"),
    text: msg("A separate timeline for followings. Sort and filter what the last hours brought.", "1lGm1k"),
  },
  {
    picture: "nested-comments",
    size: [400, 474],
    alt: msg("Screenshot of nested comments thread", "CGQ27z"),
    title: msg("Nested comments thread", "cYE45-"),
    text: msg("Effortlessly follow conversations. Semi-collapsible replies.", "Pc7QKh"),
  },
  {
    picture: "multi-column",
    size: [400, 209],
    alt: msg("Screenshot of multi-column UI", "VLKtvP"),
    title: msg("Single or multi-column", "pEkad9"),
    text: msg("A single column for calm reading, or many side by side for a full desk.", "t7Py5R"),
  },
  {
    picture: "multi-hashtag",
    size: [400, 196],
    alt: msg("Screenshot of multi-hashtag timeline with a form to add more hashtags", "wOax6E"),
    title: msg("Multi-hashtag timeline", "Wi1Ov0"),
    text: msg("Up to 5 hashtags combined into a single timeline.", "tS2i-h"),
  },
];

const getAddress = (picture: string) => `./screenshots/${picture}.webp`;

/** A page without its pictures is better than one with broken ones. */
const hide = ({ currentTarget }: { currentTarget: HTMLElement }) => {
  currentTarget.hidden = true;
};

interface ScreenshotProps {
  device: "mobile" | "tablet";
  width: number;
  height: number;
  alt: string;
}

function Screenshot({ device, width, height, alt }: ScreenshotProps) {
  const light = `./screenshots/home-${device}-light@2x.webp`;
  const dark = `./screenshots/home-${device}-dark@2x.webp`;
  return (
    <picture class={`welcome-${device}`}>
      <source srcset={dark} media="(prefers-color-scheme: dark)" />
      <img src={light} alt={alt} width={width} height={height} loading="lazy" onError={hide} />
    </picture>
  );
}

function LoginButton() {
  const { MIRELO_DEFAULT_INSTANCE: server } = settings;
  return server ? (
    <Link to={`/login?instance=${encodeURIComponent(server)}&submit=1`} class="btn primary">
      {t(LOG_IN)}
    </Link>
  ) : (
    <Link to="/login" class="btn primary">
      {t(LOG_IN_HERE)}
    </Link>
  );
}

const LOG_IN = msg("Log in", "sQia9P");
const LOG_IN_HERE = msg("Log in with Mastodon", "ZLoGls");

function Footer() {
  const { MIRELO_WEBSITE: website } = settings;
  const host = website?.replace(/^https?:\/\//, "").replace(/\/$/, "");
  const isHere = website?.toLowerCase().includes(location.hostname);
  return (
    <footer class="welcome-foot">
      <small class="app-site-version insignificant">
        {isHere && host} {getVersionText()}
      </small>
      <CreditLine />
      <LangSelector />
    </footer>
  );
}

/** What a visitor sees first: what the client is, and the way in. */
export function Welcome() {
  useTitle(null, ["/", "/welcome"]);
  const { MIRELO_DEFAULT_INSTANCE: server, MIRELO_DEFAULT_INSTANCE_REGISTRATION_URL: signUp } = settings;
  return (
    <main id="welcome" class="welcome">
      <header class="welcome-hero">
        <h1>
          <Logo size={100} />
          <span>{settings.MIRELO_CLIENT_NAME}</span>
        </h1>
        <p class="welcome-lead">{t(LEAD)}</p>
        <div class="welcome-ways">
          <LoginButton />
          {server && signUp && (
            <a class="btn" href={signUp} rel="noopener">
              {t(SIGN_UP)}
            </a>
          )}
        </div>
        {!server && (
          <p class="insignificant">
            <small>
              <RichText text={NOTE} components={[<br key="break" />]} />
            </small>
          </p>
        )}
      </header>
      <div class="welcome-devices">
        <Screenshot device="mobile" width={375} height={812} alt={t(PHONE)} />
        <Screenshot device="tablet" width={768} height={1024} alt={t(TABLET)} />
      </div>
      {FEATURES.map(({ picture, size: [width, height], alt, title, text }) => (
        <section key={picture} class="welcome-feature">
          <img
            src={getAddress(picture)}
            alt={t(alt)}
            width={width}
            height={height}
            loading="lazy"
            onError={hide}
          />
          <div>
            <h2>{t(title)}</h2>
            <p>{t(text)}</p>
          </div>
        </section>
      ))}
      <Footer />
    </main>
  );
}

const LEAD = msg(
  "A calm client for the fediverse. Follow people on any server and read at your own pace.",
  "Ogtv0V",
);
const NOTE = msg(
  "Connect your existing Mastodon account.<0/>Your credentials are not stored on this site.",
  "fvAsUK",
);
const PHONE = msg("The home timeline on a phone", "LVd2Ia");
const TABLET = msg("The home timeline on a tablet", "6XjvUL");
