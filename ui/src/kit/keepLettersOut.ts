const KEYS = /^(insert(Text|CompositionText|Paragraph|LineBreak)|delete)/;

// The program's window writes where the cursor stood last, also when a click has given the focus to something else: what is
// typed after that, or pasted, would take the place of all that is still selected in a text.
export function keepLettersOut() {
    function refuse(event: Event) {
        const focused = document.activeElement;
        const isThere = focused !== document.body && focused?.contains(event.target as Node);
        if (isThere || (event instanceof InputEvent && !KEYS.test(event.inputType))) return;
        event.preventDefault();
        event.stopImmediatePropagation();
    }
    for (const type of ["beforeinput", "cut", "paste"])
        window.addEventListener(type, refuse, { capture: true });
}
