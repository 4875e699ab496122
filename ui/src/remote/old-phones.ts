/*
 * What phones from before 2022 lack, and our pages use. Each page imports it before all else.
 */

Array.prototype.at ??= function <Item>(this: readonly Item[], place: number): Item | undefined {
  return this[place < 0 ? this.length + place : place];
};

crypto.randomUUID ??= () => {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes.set([((bytes[6] ?? 0) & 0x0f) | 0x40], 6);
  bytes.set([((bytes[8] ?? 0) & 0x3f) | 0x80], 8);
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5') as ReturnType<Crypto['randomUUID']>;
};

Element.prototype.replaceChildren ??= function (this: Element, ...children: (Node | string)[]) {
  this.textContent = '';
  this.append(...children);
};
