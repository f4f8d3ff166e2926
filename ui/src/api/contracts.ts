// Written by ./dev build from the records and methods of the backend.

export type Methods = {
};
