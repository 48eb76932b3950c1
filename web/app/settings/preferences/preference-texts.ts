/** The page's texts, also shown while the preferences load. */
export const PREFERENCES = {
  defaultHomeView: {
    label: "Default home view",
    description: "Select which view to display when launching Velto",
  },
  displayNames: { label: "Display names", description: "Choose how to display member names" },
  convertEmoticons: {
    label: "Convert text emoticons into emojis",
    description: "Strings like :) will be converted to 🙂",
  },
  sendMessagesOn: {
    label: "Send messages on…",
    description: "Choose which key press is used to send messages",
  },
  usePointerCursors: {
    label: "Use pointer cursors",
    description: "Change the cursor to a pointer when hovering over any interactive elements",
  },
  underlineLinks: { label: "Underline links", description: "Always underline links in text content" },
} as const;
