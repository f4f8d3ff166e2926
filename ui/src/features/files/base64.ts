// As the backend takes the contents of files. The browser does it faster than any loop.
export async function toBase64(content: Blob) {
    const reader = new FileReader();
    const done = new Promise((resolve, reject) => {
        reader.onload = resolve;
        reader.onerror = () => reject(reader.error);
    });
    reader.readAsDataURL(content);
    await done;
    const address = reader.result as string;
    return address.slice(address.indexOf(",") + 1);
}
