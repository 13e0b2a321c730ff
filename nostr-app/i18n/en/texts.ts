import type { MessageCatalogue } from "../catalogues.ts";

/**
 * The English texts that differ from their keys. Every other key is its own text, so the client need not load them; the
 * lists beside this file name them for those who translate.
 */
export const ENGLISH: MessageCatalogue = {
  // Shell and navigation
  SidebarRelays: "Relays",
  // Relative times and dates
  "minute ago_one": "{{count}} minute ago",
  "minute ago_other": "{{count}} minutes ago",
  "n m": "{{n}}m",
  "hour ago_one": "{{count}} hour ago",
  "hour ago_other": "{{count}} hours ago",
  "n h": "{{n}}h",
  "day ago_one": "{{count}} day ago",
  "day ago_other": "{{count}} days ago",
  "n d": "{{n}}d",
  date: "{{timestamp, date}}",
  // Notes and profiles
  "username's following": "{{username}}'s following",
  "username's used relays": "{{username}}'s used relays",
  "username's muted": "{{username}}'s muted",
  // Relay settings and relay sets
  "n relays": "{{n}} relays",
  // Read and write relays
  "Pull n relay sets": "Pull {{n}} relay sets",
  "read relays description":
    "Read relays are used to seek events about you. Other users will publish the events they want you to see to your read relays.",
  "write relays description":
    "Write relays are used to publish your events. Other users will seek your events from your write relays.",
  "read & write relays notice":
    "The number of read and write servers should ideally be kept between 2 and 4.",
  // Muting and relay selection
  "Append n relays": "Append {{n}} relays",
  "Send only to r": "Send only to {{r}}",
  // Relay exploration and relay information
  relayInfoBadgeAuth: "Auth",
  relayInfoBadgeSearch: "Search",
  relayInfoBadgePayment: "Payment",
  randomRelaysRefresh: "Refresh",
  "Open in a": "Open in {{a}}",
  "Cannot handle event of kind k": "Cannot handle event of kind {{k}}",
  // Wallet and zaps
  "Zap n sats": "Zap {{n}} sats",
  zapComment: "Comment",
  // Donation, earlier notifications and hidden notes
  buttonFollowing: "Following",
  // Favourite relays and post settings
  "Show n new notes": "Show {{n}} new notes",
  YouTabName: "You",
  // Translation service and top-up
  corvaneTranslateApiKeyDescription:
    "You can use this API key anywhere else that supports LibreTranslate. The service URL is {{serviceUrl}}",
  "Will receive: {n} characters": "Will receive: {{n}} characters",
  "Top up {n} sats": "Top up {{n}} sats",
  "Minimum top up is {n} sats": "Minimum top up is {{n}} sats",
  // Untrusted content and mute lists
  "Show untrusted {type}": "Show untrusted {{type}}",
  "Hide untrusted {type}": "Hide untrusted {{type}}",
  "Currently hiding {type} from untrusted users.": "Currently hiding {{type}} from untrusted users.",
  "Currently showing all {type}.": "Currently showing all {{type}}.",
  "Click continue to show all {type}.": "Click continue to show all {{type}}.",
  "Click continue to hide {type} from untrusted users.":
    "Click continue to hide {{type}} from untrusted users.",
  "No pubkeys found from {url}": "No pubkeys found from {{url}}",
  // Missing lists, emoji and relay count advice
  FollowListNotFoundConfirmation:
    "Follow list not found. Do you want to create a new one? If you have followed users before, please DO NOT confirm as this operation will cause you to lose your previous follow list.",
  MuteListNotFoundConfirmation:
    "Mute list not found. Do you want to create a new one? If you have muted users before, please DO NOT confirm as this operation will cause you to lose your previous mute list.",
  UnansweredListConfirmation:
    "{{name}}: not all of your relays have answered, so something that you saved earlier may be missing here. If you continue, it will be lost. Do you want to continue?",
  // Reports
  "Successfully report": "Successfully reported",
  nudity: "Nudity",
  malware: "Malware",
  profanity: "Profanity",
  illegal: "Illegal content",
  spam: "Spam",
  other: "Other",
  // Welcome and feed choice
  selfZapWarning:
    "Corvane is not responsible for what happens if you zap yourself. Proceed at your own risk. 😉⚡",
  // Trust ranking and user counts
  "n users": "{{count}} users",
  // Trust filter
  "trust-filter.title": "Trust score filter",
  "trust-filter.off": "Off",
  "trust-filter.low": "Low",
  "trust-filter.medium": "Medium",
  "trust-filter.high": "High",
  "trust-filter.wot": "WoT",
  "trust-filter.filter-threshold": "Filter threshold",
  "trust-filter.quick-presets": "Quick presets",
  "trust-filter.show-all-content": "Show all content",
  "trust-filter.only-show-wot": "Only show your web of trust: people you follow and people they follow",
  "trust-filter.hide-bottom-percent": "Hide users in the bottom {{score}}% of the trust ranking",
  "trust-filter.trust-score-description":
    "The trust score comes from a user's reputation and percentile in the social network.",
  // Content, relay and media preferences
  "Default relays description":
    "These relays are used to look up where other users read and write, and in place of the relays of users who have set none.",
  "Default relays warning":
    "Please don't change these settings unless you know what you are doing. A poor choice can spoil everything else in the client.",
  // Direct messages: time labels
  weekday_0: "Sunday",
  weekday_1: "Monday",
  weekday_2: "Tuesday",
  weekday_3: "Wednesday",
  weekday_4: "Thursday",
  weekday_5: "Friday",
  weekday_6: "Saturday",
  "dm time yesterday": "{{yesterday}} {{time}}",
  "dm time weekday": "{{weekday}} {{time}}",
  "dm time date": "{{date}} {{time}}",
  // Reactions, protected events, connections and notifications
  "Protected event hint":
    "Only you can publish a protected event (NIP-70). Relays refuse it from anyone else, so that nobody can spread it further. Not all relays support this.",
  "Allow insecure connections description":
    "Load pictures and other content over http:// and connect to relays over ws://. Your browser may warn you about mixed content.",
  // Feed tabs and media
  "Show {{count}} media_one": "Show media",
  "Show {{count}} media_other": "Show {{count}} media",
  // Donation
  "Donate n sats": "Donate {{n}} sats",
  // Direct messages: sender verification
  "dm verification dialog body":
    "The key that signed this message is not the encryption key that the sender publishes now. Possible reasons:",
  "dm verification reason rotated": "The sender has changed the encryption key since sending this message.",
  "dm verification reason not found": "The sender's encryption key was not found.",
  "dm verification reason impersonated":
    "The message may not come from the sender shown. Someone may be pretending to be them.",
  "dm verification dialog footer":
    "You can still read the message, but the sender's identity cannot be confirmed.",
  // Posting identity and Blossom cache
  "Blossom cache server description":
    "Load media through a Blossom cache server. Enable it only after the server has been verified to be reachable.",
  // User counts
  "n users_one": "{{count}} user",
  "n users_other": "{{count}} users",
  // Notifications, replies and proof of work
  "Anonymous reply hint":
    "Uses a new one-time Nostr identity. Your account will not appear in the event, but relays and network observers may still correlate your activity.",
  // Desktop unlock
  "Password storage explanation":
    "This device has no system keychain, so Corvane encrypts your local data (login sessions, private keys) with a password instead. You will be asked for it each time the app starts.",
  "Reset encrypted data warning":
    "If you forgot the password, you can reset the encrypted data. This permanently deletes all stored login sessions and private keys on this device. This cannot be undone.",
};
