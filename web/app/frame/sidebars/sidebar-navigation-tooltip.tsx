import { Kbd } from "@velto/ui/components/kbd";
import { Fragment } from "react";
import { NAVIGATOR_OPTIONS } from "@/app/frame/navigator/navigator-options";
import { preloadable } from "@/lib/data/preloadable";

/** An entry's name, with the keys that open it where there are some. */
export const SidebarNavigationTooltip = preloadable(function SidebarNavigationTooltip({
  href,
  label,
}: {
  href: string;
  label: string;
}) {
  const sequence = NAVIGATOR_OPTIONS.find(({ route }) => route === href)?.sequence ?? [];
  return (
    <>
      {label}
      {sequence.map((key, index) => (
        <Fragment key={key}>
          {index > 0 && "then"}
          <Kbd>{key}</Kbd>
        </Fragment>
      ))}
    </>
  );
});
