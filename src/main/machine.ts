/**
 * What the program takes from the computer that it runs on, and what it is the same on every one. Both platforms read it
 * here.
 */

/** Of the whole program, whatever the system speaks: amounts, dates and the engine's own words go together. */
const LANGUAGE = "en-US";

/** Where the engine would call its maker by itself. These names are never looked up. */
const MAKERS_HOSTS = ["update.googleapis.com", "clients2.google.com", "*-pa.googleapis.com"];

/** Switches of the engine that draws the windows. */
export const ENGINE_SWITCHES: Readonly<Record<string, string>> = {
  lang: LANGUAGE,
  "disable-features": "OptimizationHints,OptimizationGuideModelDownloading",
  // Asked at each start for the accounts of its maker. Pages may still go there, to connect a calendar.
  "gaia-url": "http://127.0.0.1:9",
  "host-resolver-rules": MAKERS_HOSTS.map((host) => `MAP ${host} ~NOTFOUND`).join(", "),
  // What waits for the line must outlive an empty battery. By itself the engine writes it down once a minute.
  "enable-aggressive-domstorage-flushing": "",
};

/**
 * On Linux the engine reads its language from here and not from the switch. Paths come to it in UTF-8, whatever the
 * terminal speaks: it couldn't find a folder with an umlaut else.
 */
export const ENGINE_ENVIRONMENT = { LANGUAGE: LANGUAGE.replace("-", "_"), LC_ALL: "C.UTF-8" };

/** Without one, the windows are drawn for tests and pictures only. */
export const hasDisplay = (env = process.env): boolean =>
  process.platform !== "linux" || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);

/** Linux keeps secrets in the desktop session; without one there is no place for them but a file. */
export const hasCredentialStore = (env = process.env): boolean =>
  env.VELTO_CREDENTIALS !== "file" && (process.platform !== "linux" || Boolean(env.DBUS_SESSION_BUS_ADDRESS));
