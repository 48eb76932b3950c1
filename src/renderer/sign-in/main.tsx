import "./sign-in.css";
import { createRoot } from "react-dom/client";
import { Theme } from "../theme";
import { SignIn } from "./sign-in";

const root = document.getElementById("root");
if (!root) throw new Error("Missing sign-in root.");
createRoot(root).render(
  <Theme>
    <SignIn />
  </Theme>,
);
