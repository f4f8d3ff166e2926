import type JSZip from "jszip";

// A package of Office consists of files. With an entry for a folder, PowerPoint offers to repair it.
export function packed(zip: JSZip) {
    for (const { dir, name } of Object.values(zip.files)) if (dir) delete zip.files[name];
    return zip.generateAsync({ type: "uint8array", compression: "DEFLATE" });
}
