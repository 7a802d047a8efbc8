'use strict';

// What the lists of the page share: making elements, and walking through them with the keyboard.

// An element with its children; what comes from outside only ever becomes text.
function element(tag, attributes = {}, ...children) {
  const made = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, value);
  made.append(...children);
  return made;
}

function drawing(tag, attributes = {}, ...children) {
  const made = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, value);
  made.append(...children);
  return made;
}

// Touches the page only when something changes.
function setText(element, words) {
  if (element.textContent !== words) element.textContent = words;
}

// Where the page shows a device, or one of its variables as a curve.
function pageAddress(...path) {
  return `#${path.map(encodeURIComponent).join('/')}`;
}

function readPageAddress(address) {
  try {
    return address.slice(1).split('/').map(decodeURIComponent);
  } catch {
    return [''];  // somebody has typed it
  }
}

// The Tab key stops once among the links of an element; the arrows go on from there, to what is
// seen in that direction.
class ArrowKeys {
  constructor(container) {
    this.container = container;
    container.addEventListener('focusin', (event) => this.stopAt(event.target.closest('a')));
    container.addEventListener('keydown', (event) => {
      const link = this.next(event.key);
      if (!link || event.altKey || event.ctrlKey || event.metaKey) return;
      event.preventDefault();
      link.focus();
    });
  }

  // Those that are shown. Nothing is measured: that would lay out what is closed.
  links() {
    const shown = 'a:not([hidden] a, details:not([open]) a)';
    return [...this.container.querySelectorAll(shown)];
  }

  // Makes the link the one that Tab reaches; without one, the first, unless there is one already.
  stopAt(link) {
    const links = this.links();
    if (!link && links.includes(this.stop)) return;
    if (this.stop) this.stop.tabIndex = -1;
    this.stop = link ?? links[0];
    if (this.stop) this.stop.tabIndex = 0;
  }

  next(key) {
    const links = this.links();
    if (key === 'Home') return links[0];
    if (key === 'End') return links.at(-1);
    const from = this.stop?.getBoundingClientRect();
    const ways = {
      ArrowDown: (to) => [to.top - from.bottom, to.left - from.left],
      ArrowUp: (to) => [from.top - to.bottom, to.left - from.left],
      ArrowRight: (to) => [to.left - from.right, to.top - from.top],
      ArrowLeft: (to) => [from.left - to.right, to.top - from.top],
    };
    if (!from || !ways[key]) return null;
    let best = null, least = Infinity;
    for (const link of links) {
      const [ahead, aside] = ways[key](link.getBoundingClientRect());
      // Straight ahead is nearer than what lies to the side.
      const distance = ahead + 3 * Math.abs(aside);
      if (ahead < -1 || link === this.stop || distance >= least) continue;
      [best, least] = [link, distance];
    }
    return best;
  }
}
