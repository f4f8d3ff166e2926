// Comes before every other script: what one of them put into all objects could change the rest of the page.
Object.freeze(Object.prototype);
