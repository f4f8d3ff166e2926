// What the program itself has written into records, without the name that one of its parts goes by in there.
export const withoutPartName = (text: string) => text.replace(/ \(Ziz Udir\)| Ziz Udir/, "");
