'use strict';

// Brings the parts of the page together: which device and variable are shown, and when the server
// is asked. Nothing is asked while nobody looks.

const kStatesEvery = 3000, kValuesEvery = 2000, kTryAgainEvery = 3000;
// Longer than that, and the connection counts as lost.
const kPatience = 8000;
// From here on there is room for list and device side by side; start.css has the same.
const kWide = matchMedia('(min-width: 800px)');

// Runs a task again and again, that long after it last ended, and never twice at a time.
class Repeated {
  constructor(task, pause) {
    this.task = task;
    this.pause = pause;
    document.addEventListener('visibilitychange', () => this.soon());
  }

  // Runs it now, or once more right after it ends.
  async soon() {
    clearTimeout(this.timer);
    this.again = true;
    if (this.runs) return;
    this.runs = true;
    while (this.again && !document.hidden) {
      this.again = false;
      await this.task();
    }
    this.runs = false;
    this.timer = setTimeout(() => this.soon(), this.pause());
  }
}

const byId = (id) => document.getElementById(id);
const list = new DeviceList();
const table = new ValueTable(() => values.soon());
const curve = new Curve();

let system;  // of readSystem
let devices = [];
// What the page shows: {device, code, variables, isRefused}, all but the first once they are known.
let page = {};
// "connecting", "connected", "lost", or "refused" until the user wants to log in again.
let connection;
// Settled, unless the user is typing his name: whatever is asked meanwhile would ask for it again.
let login = Promise.resolve();

function setConnection(state) {
  connection = state;
  document.body.dataset.connection = state;
  const isRefused = state === 'refused';
  setText(byId('connection'), isRefused ? '' : text(state));
  byId('refused').hidden = !isRefused;
  document.querySelector('main').hidden = isRefused;
}

// Asks for the devices and their states, which also tells whether the server is there.
const states = new Repeated(async () => {
  await login;
  if (connection === 'refused') return;
  try {
    if (connection === 'lost') await isOpenToAll(within(kPatience));
    // It may come back in another language, or with users, who take their time to log in.
    if (!system || connection === 'lost') await meetSystem();
    const before = described;
    devices = await readDevices(within(kPatience));
    list.show(devices);
    if (described !== before) page = {};  // devices may have other variables now
    setConnection('connected');
    showPage();
  } catch (error) {
    if (error instanceof RefusedError) return setConnection('refused');
    console.warn(error);
    setConnection('lost');
    dropRequests();
  }
}, () => (connection === 'lost' ? kTryAgainEvery : kStatesEvery));

async function meetSystem() {
  system = await readSystem();
  useTimeZone(system.timeZone);
  useLanguage(system.language, system.texts);
  setText(byId('program'), system.name || 'Meridane');
}

// The device of the page

// The address names the device, and the variable of the curve. Without it the first device is
// shown, if there is room and everybody may see it: else the browser might ask for another user.
function wantedPage() {
  const [name, code] = readPageAddress(location.hash);
  if (name || !kWide.matches || !system?.isOpen) return {name, code};
  const first = devices.find((device) => device.isBelow) ?? devices[0];
  return {name: first?.name, code};
}

function showPage() {
  const {name, code} = wantedPage();
  if (name !== page.device) {
    page = {device: name};
    table.clear();
    curve.show(null);
    values.soon();
  } else if (code !== page.code) {
    values.soon();
  }
  page.code = code;
  document.body.dataset.page = name ? 'device' : 'list';
  byId('device').hidden = !name;
  byId('no-choice').hidden = Boolean(name) || devices.length === 0;
  list.choose(name);
  const program = byId('program').textContent;
  document.title = name ? `${name} – ${program}` : program;
  if (name) showState();
}

function showState() {
  const device = devices.find((one) => one.name === page.device);
  const state = device ? stateOf(device) : {text: text('goneDevice'), mark: 'waiting'};
  setText(byId('device-name'), page.device);
  setText(byId('device-about'), device?.about ?? '');
  setMark(byId('device-mark'), state.mark);
  const time = page.time && text('lastReading', valueText({units: '#DATETIME'}, page.time));
  setText(byId('device-state'), [state.text, time].filter(Boolean).join(' · '));
  return state;
}

// Asks for what is seen of the device: its values, then the records of the chosen variable.
const values = new Repeated(async () => {
  const now = page;
  if (!now.device || now.isRefused || connection !== 'connected') return;
  try {
    if (!now.variables) {
      // A line's devices have the values, and no profile can name it.
      const isLine = devices.find((device) => device.name === now.device)?.isLine;
      if (!isLine && !system.isOpen && !await mayRead(now.device)) {
        throw new RefusedError(now.device);
      }
      now.variables = isLine ? [] : await readVariables(now.device);
      if (now === page) table.show(now.device, now.variables);
    }
    if (now.variables.length === 0) return;
    if (now === page) await showValues(now);
    if (now === page) await showCurve(now);
  } catch (error) {
    if (now !== page) return;
    if (!(error instanceof RefusedError)) return void states.soon();
    now.isRefused = true;
    table.refuse();
    curve.show(null);
  }
}, () => kValuesEvery);

async function showValues(now) {
  const time = `${now.device}.${kTime}`;
  const ids = showState().hasValues ? table.shownIds() : [];
  const read = await readValues(now.device, [time, ...ids]);
  if (now !== page) return;
  now.time = read.get(time);
  table.update(showState().hasValues ? read : new Map());
}

// The variable of the address; else the power, best that of all phases, or what is stored first. An
// analyser may record no power.
async function showCurve(now) {
  const stored = now.variables.filter((variable) => variable.isStored && variable.isLive);
  const powers = now.hasNoPower ? [] : stored.filter((variable) => variable.units === '#W');
  const asked = stored.find((one) => one.code === now.code);
  const variable = asked ??
    powers.find((one) => one.title.endsWith(' III')) ?? powers[0] ?? stored[0];
  table.choose(variable?.id);
  await (variable === curve.variable ? curve.refresh() : curve.show(variable));
  if (asked || powers.length === 0 || now !== page || curve.points.length > 0) return;
  now.hasNoPower = true;
  await showCurve(now);
}

// Start

window.addEventListener('hashchange', () => {
  const before = page.device;
  showPage();
  if (kWide.matches) return;
  // One thing has the whole screen: what was asked for comes into sight.
  if (page.device === before) return curve.section.scrollIntoView({block: 'nearest'});
  scrollTo(0, 0);
  (page.device ? byId('device-name') : list.rows.get(before)?.link)?.focus();
});
// A sheet of paper has another width, but shows what the window does.
kWide.addEventListener('change', () => matchMedia('print').matches || showPage());
window.addEventListener('online', () => states.soon());
byId('log-in').addEventListener('click', () => {
  setConnection('connecting');
  states.soon();
});
byId('device-log-in').addEventListener('click', async () => {
  login = logInFor(page.device);
  const isRefused = await login;
  page = {};
  if (isRefused) return setConnection('refused');
  showPage();
});

useLanguage(navigator.language.slice(0, 2));
setConnection('connecting');
states.soon();
