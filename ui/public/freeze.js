// Comes before every other script: what one of them put into all objects could change the rest of the page.
// A library that gives objects of its own a "valueOf" by assigning it would be refused, too.
for (const name of ["toString", "valueOf"]) {
    const usual = Object.prototype[name];
    Object.defineProperty(Object.prototype, name, {
        get: () => usual,
        set(own) {
            if (this === Object.prototype) return;
            Object.defineProperty(this, name, {
                value: own,
                writable: true,
                enumerable: true,
                configurable: true,
            });
        },
    });
}
Object.freeze(Object.prototype);
