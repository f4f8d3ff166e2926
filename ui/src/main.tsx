import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import "@fontsource/ibm-plex-sans/400.css";
import "@fontsource/ibm-plex-sans/500.css";
import "@fontsource/ibm-plex-sans/600.css";
import "@fontsource/ibm-plex-mono/400.css";
import "@fontsource/ibm-plex-mono/500.css";
import { readPasted } from "./features/writing/readPasted";
import { providePlaces } from "./kit/Advice";
import { keepFieldSteps } from "./kit/fieldSteps";
import { keepNamesFresh } from "./kit/freshNames";
import { keepFocus } from "./kit/keepFocus";
import { keepLettersOut } from "./kit/keepLettersOut";
import { keepPathsOut } from "./kit/keepPathsOut";
import { keepUnselected } from "./kit/keepUnselected";
import { closeOneByOne } from "./kit/overlays";
import { guardPresses } from "./kit/presses";
import { tellChanges } from "./kit/say";
import { guardForms } from "./kit/unread";
import "./kit/tokens.css";
import "./kit/own.css";
import "./kit/base.css";
import "./kit/layout.css";
import { App } from "./App";
import { watchApprovals } from "./features/review/endedApprovals";
import { tellOfFullFields } from "./hooks/fullFields";
import { guardLongWork, tellFinished } from "./hooks/longWork";
import { guardRecording } from "./hooks/program";
import { guardUnsaved } from "./hooks/saver";
import { guardAnswers } from "./hooks/useAiRequest";
import { guardDrafts } from "./hooks/useDraft";
import { settingsPlaces } from "./labels/addresses";
import { welcome } from "./labels/navigation";
import { boot } from "./shell/boot";
import { enlargeByKeys } from "./shell/enlarge";
import { followLinksHere } from "./shell/followLinks";
import { isNewUser } from "./shell/OnboardingGate";
import { preloadView } from "./shell/Views";

// Fonts load when something is to be painted with them, which then shows in another font first.
for (const weight of [400, 500, 600]) void document.fonts.load(`${weight} 1em "IBM Plex Sans"`);

providePlaces(settingsPlaces);
guardPresses();
keepUnselected();
keepPathsOut();
keepLettersOut();
readPasted();
guardForms();
closeOneByOne();
keepFieldSteps();
keepFocus();
tellChanges();
keepNamesFresh();
guardUnsaved();
guardDrafts();
tellOfFullFields();
guardRecording();
guardLongWork();
tellFinished();
guardAnswers();
watchApprovals();
enlargeByKeys();
followLinksHere();

async function openFirstView() {
    if (window.location.pathname === "/" && (await isNewUser())) history.replaceState(null, "", welcome.to);
    await preloadView(window.location.pathname);
}

// Most often all is there within the time that it takes to draw that something is awaited, so the page is drawn
// once. Who has to wait longer is told so.
const LONGEST_BLANK = 300;
const patience = new Promise((resume) => setTimeout(resume, LONGEST_BLANK));
await Promise.race([Promise.allSettled([openFirstView(), boot()]), patience]);

const root = document.getElementById("root");
if (root)
    createRoot(root).render(
        <StrictMode>
            <App />
        </StrictMode>,
    );
