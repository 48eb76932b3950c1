import { notYet, refuse, type Endpoint } from "../endpoint";

export const generateImportMapping: Endpoint<"generateImportMapping"> = () => refuse(501, notYet("Matching columns"));
