interface Key {
  key: string;
  ctrlKey: boolean;
  altKey: boolean;
  metaKey: boolean;
}

/** Whether a key writes something, and is neither a command nor a shortcut. */
export const isCharacter = ({ key, ctrlKey, altKey, metaKey }: Key): boolean =>
  key.length === 1 && !ctrlKey && !altKey && !metaKey;
