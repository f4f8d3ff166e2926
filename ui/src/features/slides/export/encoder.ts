// Runs in a thread of its own, with nothing of the page.
addEventListener("message", async ({ data: picture }: MessageEvent<ImageBitmap>) => {
    try {
        const canvas = new OffscreenCanvas(picture.width, picture.height);
        canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(picture);
        postMessage(await canvas.convertToBlob({ type: "image/png" }));
    } catch {
        postMessage(null);
    }
});
