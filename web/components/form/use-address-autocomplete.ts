import { useState } from "react";

/** An address as a look-up finds it. */
export type AddressOption = {
  /** The whole address in one line. */
  formattedAddress?: string;
  /** Of the house. */
  number?: string;
  street?: string;
  city?: string;
  stateCode?: string;
  postalCode?: string;
  county?: string;
};

const NO_OPTIONS: readonly AddressOption[] = [];

/** Suggestions for a typed address. No look-up service is connected, so there are none. */
export function useAddressAutocomplete(): {
  addressOptions: readonly AddressOption[];
  searchString: string;
  setSearchString: (text: string) => void;
} {
  const [searchString, setSearchString] = useState("");
  return { addressOptions: NO_OPTIONS, searchString, setSearchString };
}
