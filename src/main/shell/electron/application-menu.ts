import { type MenuItemConstructorOptions, app, Menu } from "electron";

/**
 * The platform's own menu would offer developer tools, and reload the page by a key. Its keys for the clipboard on a Mac,
 * and for zooming everywhere, exist only with a menu.
 */
export function setApplicationMenu(platform: NodeJS.Platform): void {
  const view: MenuItemConstructorOptions = {
    label: "View",
    submenu: [
      { role: "resetZoom" },
      { role: "zoomIn" },
      // The same key without Shift.
      { role: "zoomIn", accelerator: "CommandOrControl+=", visible: false },
      { role: "zoomOut" },
      { type: "separator" },
      { role: "togglefullscreen" },
    ],
  };
  // A closed window only hides, and not every Linux desktop shows the icon in whose menu the program can be ended.
  const file: MenuItemConstructorOptions = { role: "fileMenu" };
  const items: MenuItemConstructorOptions[] =
    platform === "darwin"
      ? [{ role: "appMenu" }, file, { role: "editMenu" }, view, { role: "windowMenu" }]
      : [file, view, { role: "help", submenu: [{ role: "about" }] }];
  // Linux tells nothing of its own.
  app.setAboutPanelOptions({ applicationName: "Velto", applicationVersion: app.getVersion() });
  Menu.setApplicationMenu(Menu.buildFromTemplate(items));
}
