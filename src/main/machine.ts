/**
 * What the program needs to know of the computer it runs on, and the settings that are the same on every computer. Both
 * platforms use this file.
 */

/** The language of the whole program, whatever the system's: amounts, dates and the engine's own texts must match. */
const LANGUAGE = "en-US";

/** Hosts that the engine contacts by itself. Their names are never resolved. */
const MAKERS_HOSTS = ["update.googleapis.com", "clients2.google.com", "*-pa.googleapis.com"];

/** Switches of the engine that draws the windows. */
export const ENGINE_SWITCHES: Readonly<Record<string, string>> = {
  lang: LANGUAGE,
  "disable-features": "OptimizationHints,OptimizationGuideModelDownloading",
  // The engine asks this address for accounts at each start. Pages may still open the real one, to connect a calendar.
  "gaia-url": "http://127.0.0.1:9",
  "host-resolver-rules": MAKERS_HOSTS.map((host) => `MAP ${host} ~NOTFOUND`).join(", "),
  // Changes that wait for a connection must survive a power failure. Without this the engine writes them to the disk
  // only once a minute.
  "enable-aggressive-domstorage-flushing": "",
};

/**
 * On Linux the engine takes its language from here and not from the switch. Paths are passed in UTF-8 whatever the
 * terminal's setting, or a folder with an umlaut couldn't be found.
 */
export const ENGINE_ENVIRONMENT = { LANGUAGE: LANGUAGE.replace("-", "_"), LC_ALL: "C.UTF-8" };

/** Without a display the windows are drawn only for tests and pictures. */
export const hasDisplay = (env = process.env): boolean =>
  process.platform !== "linux" || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);

/** Under Wayland the engines take the computer for used at all times. */
export const tellsOfUse = (env = process.env): boolean => !env.WAYLAND_DISPLAY;

/** Linux keeps secrets in the desktop session; without one they can only go into a file. */
export const hasCredentialStore = (env = process.env): boolean =>
  env.VELTO_CREDENTIALS !== "file" && (process.platform !== "linux" || Boolean(env.DBUS_SESSION_BUS_ADDRESS));
