import { createContext, useContext } from "react";

/** Members' pictures by membership. They aren't part of loans, which are sent anew with every change. */
export const PicturesContext = createContext<ReadonlyMap<string, string | undefined>>(new Map());

export const useMemberPicture = (membershipId: string | undefined): string | undefined =>
  useContext(PicturesContext).get(membershipId ?? "");
