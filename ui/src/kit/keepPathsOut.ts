// The program's window hides the address of a file, but not that there is one.
const holdsFiles = (data: DataTransfer) =>
    data.types.includes("Files") || (data.types.includes("text/uri-list") && !data.getData("text/uri-list"));

// Where files are taken, a place for them says so. Dropped on a text, one would write where it lies on this computer.
export function keepPathsOut() {
    function refuse(event: DragEvent) {
        const isText = (event.target as Element).closest?.("input, textarea, [contenteditable=true]");
        if (!isText || !event.dataTransfer || !holdsFiles(event.dataTransfer)) return;
        event.preventDefault();
        event.stopPropagation();
    }
    window.addEventListener("drop", refuse, { capture: true });
}
