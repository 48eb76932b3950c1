import type { ReactElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { SignInPage } from "./sign-in/sign-in-page";
import { Theme } from "./theme";
import { WorkspaceLoading } from "./workspace/workspace-loading";

const PICTURES: Record<string, ReactElement> = {
  index: <WorkspaceLoading />,
  "sign-in": <SignInPage />,
};

/** The HTML that a window shows until its scripts draw the same. Its buttons don't work before that. */
export function firstPicture(page: string): string {
  const picture = PICTURES[page];
  if (!picture) return "";
  return renderToStaticMarkup(
    <Theme isPicture>
      <div inert className="contents">
        {picture}
      </div>
    </Theme>,
  );
}
