'use strict';

// The list of the devices with their states.

// What each state is called, its mark, and whether the device's values are true meanwhile.
const kStates = {
  STATUS_OK: ['communicating', 'good', true],
  STATUS_OK_WARNING: ['warning', 'warning', true],
  STATUS_OK_ERROR: ['faultBelow', 'warning', true],
  STATUS_NOINIT: ['starting', 'waiting', false],
  STATUS_PLAY: ['communicating', 'good', true],
  STATUS_STOP: ['stopped', 'waiting', true],
  STATUS_ZMODEM: ['transferring', 'good', true],
  STATUS_DOWNLOAD_FILE: ['transferring', 'good', true],
  STATUS_BADCONNECTION: ['notOpen', 'bad', false],
  STATUS_TIMEOUT: ['noCommunication', 'bad', false],
  STATUS_BADPHASE: ['wrongPhases', 'bad', true],
  STATUS_BADVERSION: ['wrongVersion', 'bad', false],
  STATUS_SDERROR: ['cardError', 'bad', true],
};

function stateOf(device) {
  const [name, mark, hasValues] = kStates[device.state] ?? kStates.STATUS_TIMEOUT;
  return {text: text(name), mark, hasValues};
}

function setMark(svg, mark) {
  if (svg.classList.contains(mark)) return;
  svg.setAttribute('class', `mark ${mark}`);
  svg.firstChild.setAttribute('href', `#mark-${mark}`);
}

class DeviceList {
  constructor() {
    this.list = document.getElementById('device-list');
    this.search = document.getElementById('device-search');
    this.faults = document.getElementById('faults');
    this.nothing = document.getElementById('no-device');
    this.keys = new ArrowKeys(this.list);
    this.rows = new Map();  // by the device's name
    this.faultsOnly = false;
    this.search.addEventListener('input', () => this.filter());
    this.faults.addEventListener('click', () => {
      this.faultsOnly = !this.faultsOnly;
      this.filter();
    });
  }

  show(devices) {
    const configuration = JSON.stringify(devices.map((device) => ({...device, state: ''})));
    if (configuration !== this.configuration) this.build(devices);
    this.configuration = configuration;
    let faults = 0;
    for (const device of devices) {
      const row = this.rows.get(device.name);
      const state = stateOf(device);
      setMark(row.mark, state.mark);
      setText(row.state, state.text);
      row.isFault = state.mark === 'bad';
      faults += row.isFault;
    }
    setText(this.faults, faults ? text('faults', number(faults, 0)) : text('noFaults'));
    this.faults.disabled = faults === 0;
    this.faults.hidden = devices.length === 0;
    this.faultsOnly &&= faults > 0;
    this.filter();
  }

  build(devices) {
    this.rows.clear();
    for (const {name, about, isLine, isBelow} of devices) {
      const mark = drawing('svg', {'aria-hidden': 'true'}, drawing('use'));
      const state = element('span', {class: 'state'});
      const link = element('a', {href: pageAddress(name), tabindex: -1, title: about}, mark,
                           element('span', {class: 'name'}, name), ' ', state);
      const item = element('li', {class: isBelow ? 'below' : isLine ? 'top quiet' : 'top'}, link);
      this.rows.set(name, {link, mark, state, item, words: plain(`${name} ${about}`)});
    }
    this.list.replaceChildren(...[...this.rows.values()].map((row) => row.item));
    this.markChosen();
  }

  // The device whose page is shown.
  choose(name) {
    if (name === this.chosen) return;
    this.rows.get(this.chosen)?.link.removeAttribute('aria-current');
    this.chosen = name;
    this.markChosen();
  }

  // The arrow keys go on from it.
  markChosen() {
    const link = this.rows.get(this.chosen)?.link;
    link?.setAttribute('aria-current', 'page');
    link?.scrollIntoView({block: 'nearest'});
    this.keys.stopAt(link);
  }

  filter() {
    this.faults.setAttribute('aria-pressed', this.faultsOnly);
    const isWanted = searchFor(this.search.value);
    let shown = 0;
    for (const row of this.rows.values()) {
      row.item.hidden = (this.faultsOnly && !row.isFault) || !isWanted(row.words);
      shown += !row.item.hidden;
    }
    this.nothing.hidden = shown > 0;
    setText(this.nothing, text(this.rows.size ? 'noMatch' : 'noDevices'));
    this.keys.stopAt(null);
  }
}
