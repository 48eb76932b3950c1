import { createContext, useContext } from "react";

/** Members' pictures by membership. Loans hold names alone: they are sent anew with every change. */
export const PicturesContext = createContext<ReadonlyMap<string, string | undefined>>(new Map());

export const useMemberPicture = (membershipId: string | undefined): string | undefined =>
  useContext(PicturesContext).get(membershipId ?? "");
