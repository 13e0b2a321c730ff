/**
 * Keys that contain something this client has chosen. Screens and all catalogues take them from here; a key written
 * differently would stay English everywhere.
 */

/** The site that shows a note to those without a client, at the path of the note's code. */
export const VIEWER_HOST = "njump.me";
export const VIEW_ON_KEY = `View on ${VIEWER_HOST}`;

export const EXAMPLE_RELAY_KEY = "wss://relay.example.com";

/** Names the setting of the deployment that is missing. */
export const GIF_NOTICE_KEY = "GIF picker is not configured. Set gifServiceKey to enable.";
