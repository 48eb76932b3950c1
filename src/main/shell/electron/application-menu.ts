import { type MenuItemConstructorOptions, Menu } from "electron";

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
  const isMac = platform === "darwin";
  const items: MenuItemConstructorOptions[] = isMac
    ? [{ role: "appMenu" }, { role: "fileMenu" }, { role: "editMenu" }, view, { role: "windowMenu" }]
    : [view];
  Menu.setApplicationMenu(Menu.buildFromTemplate(items));
}
