import { APP_COLOR, type AppColor, getLiveblocksColor, personKey } from "@velto/utils/app-color";

/** The same colour for everything that belongs to one person or record. */
export const colorOf = (id?: string): AppColor => APP_COLOR[getLiveblocksColor(id)]!;

/** The same for a person outside the company. */
export const colorOfPerson = (person: Parameters<typeof personKey>[0]): AppColor => colorOf(personKey(person));

const isAppColor = (name: string): name is AppColor => APP_COLOR.some((color) => color === name);

/** A stored colour as the style sheet takes it: teams store an app colour's name, older ones a value. */
export const cssColor = (color: string): string =>
  isAppColor(color) ? `var(--color-app-${color.replace(" ", "-")})` : color;
