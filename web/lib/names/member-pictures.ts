import { createContext, useContext } from "react";

/** Members' pictures by membership. Lists of loans hold names alone: they are sent anew with every change of a loan. */
export const PicturesContext = createContext<ReadonlyMap<string, string | undefined>>(new Map());

export const useMemberPicture = (membershipId: string | undefined): string | undefined =>
  useContext(PicturesContext).get(membershipId ?? "");
