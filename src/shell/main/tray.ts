/** An icon with a menu in the desktop's tray, by the status-notifier protocol: the tray asks for everything it shows. */
import { defineInterface, type MessageBus } from 'dbus-native';
import { PNG } from 'pngjs';
import { deferred } from '../../core/promises';
import { callService, onSignal } from './session-bus';

export interface TrayOptions {
  readonly title: string;
  /** A PNG file. */
  readonly icon: Buffer;
  /** Asked whenever the menu opens. */
  readonly getMenu: () => readonly TrayMenuItem[];
  readonly onClick: () => void;
}

export interface TrayMenuItem {
  readonly label: string;
  readonly onClick: () => void;
}

export interface TrayIcon {
  /** Whether the user sees it. */
  readonly isShown: boolean;
  /** Settles once the user has seen it for the first time. */
  readonly firstShown: Promise<void>;
}

const WATCHER = {
  service: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};
const PROPERTIES = { ...WATCHER, interface: 'org.freedesktop.DBus.Properties' };
const BUS = {
  service: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

const ITEM_PATH = '/StatusNotifierItem';
const MENU_PATH = '/MenuBar';

/** Shown as soon as the desktop has a tray, and again when that starts anew. */
export async function createTray(bus: MessageBus, options: TrayOptions): Promise<TrayIcon> {
  let isShown = false;
  const { promise: firstShown, resolve: show } = deferred<void>();
  await bus.export(MENU_PATH, defineMenu(options.getMenu));
  await bus.export(ITEM_PATH, defineItem(options));
  const { name } = await bus.ownName(`org.kde.StatusNotifierItem-${process.pid}-1`);

  async function register(): Promise<void> {
    try {
      await callService(bus, WATCHER, 'RegisterStatusNotifierItem', 's', [name]);
      const question = [WATCHER.interface, 'IsStatusNotifierHostRegistered'];
      isShown = (await callService(bus, PROPERTIES, 'Get', 'ss', question)) === true;
      if (isShown) {
        show();
      }
    } catch {
      isShown = false;
    }
  }

  await onSignal(bus, BUS, 'NameOwnerChanged', (changed: string) => {
    if (changed === WATCHER.service) {
      register();
    }
  });
  for (const signal of ['StatusNotifierHostRegistered', 'StatusNotifierHostUnregistered']) {
    await onSignal(bus, WATCHER, signal, register);
  }
  await register();
  return {
    get isShown() {
      return isShown;
    },
    firstShown,
  };
}

function defineItem({ title, icon, onClick }: TrayOptions) {
  const picture = [toPixmap(icon)];
  const constants: Readonly<Record<string, readonly [type: string, value: unknown]>> = {
    Category: ['s', 'Communications'],
    Id: ['s', 'mivra'],
    Title: ['s', title],
    Status: ['s', 'Active'],
    WindowId: ['i', 0],
    IconName: ['s', ''],
    IconPixmap: ['a(iiay)', picture],
    OverlayIconName: ['s', ''],
    OverlayIconPixmap: ['a(iiay)', []],
    AttentionIconName: ['s', ''],
    AttentionIconPixmap: ['a(iiay)', []],
    ToolTip: ['(sa(iiay)ss)', ['', [], title, '']],
    ItemIsMenu: ['b', false],
    Menu: ['o', MENU_PATH],
  };
  const place = { x: 'i', y: 'i' };
  return defineInterface({
    name: 'org.kde.StatusNotifierItem',
    methods: {
      Activate: { in: place, handler: onClick },
      SecondaryActivate: { in: place, handler: onClick },
      // The tray draws the menu itself.
      ContextMenu: { in: place, handler: () => {} },
      Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => {} },
    },
    properties: Object.fromEntries(
      Object.entries(constants).map(([name, [type, value]]) => [
        name,
        { type, access: 'read', get: () => value },
      ]),
    ),
  });
}

/** Opacity before the colours, row by row. */
function toPixmap(file: Buffer): [width: number, height: number, pixels: Buffer] {
  const { width, height, data } = PNG.sync.read(file);
  const pixels = Buffer.alloc(data.length);
  for (let index = 0; index < data.length; index += 4) {
    pixels.writeUInt32BE(
      ((data.readUInt32BE(index) >>> 8) | ((data[index + 3] ?? 0) << 24)) >>> 0,
      index,
    );
  }
  return [width, height, pixels];
}

/** Always as many entries, with the numbers from 1 on; the menu itself is 0. */
function defineMenu(getItems: TrayOptions['getMenu']) {
  let items = getItems();
  let revision = 1;

  const propertiesOf = (id: number) =>
    id === 0
      ? [['children-display', ['s', 'submenu']]]
      : [
          ['label', ['s', items[id - 1]?.label.replaceAll('_', '__') ?? '']],
          ['enabled', ['b', true]],
          ['visible', ['b', true]],
        ];
  const layoutOf = (id: number, children: unknown[] = []) => [id, propertiesOf(id), children];
  const ids = () => items.map((_, index) => index + 1);

  /** Gives whether anything changed. */
  function update(): boolean {
    const previous = items;
    items = getItems();
    const hasChanged = items.some(({ label }, index) => label !== previous[index]?.label);
    revision += hasChanged ? 1 : 0;
    return hasChanged;
  }

  function handle(id: number, event: string): void {
    if (event === 'clicked') {
      items[id - 1]?.onClick();
    }
  }

  return defineInterface({
    name: 'com.canonical.dbusmenu',
    methods: {
      GetLayout: {
        in: { parentId: 'i', recursionDepth: 'i', propertyNames: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        handler: ({ parentId }) => ({
          revision,
          layout: layoutOf(
            parentId,
            parentId === 0 ? ids().map(id => ['(ia{sv}av)', layoutOf(id)]) : [],
          ),
        }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', propertyNames: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler: ({ ids: asked }) =>
          (asked.length > 0 ? asked : ids()).map((id: number) => [id, propertiesOf(id)]),
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        handler: ({ id, name }) => propertiesOf(id).find(([key]) => key === name)?.[1] ?? ['s', ''],
      },
      Event: {
        in: { id: 'i', eventId: 's', data: 'v', timestamp: 'u' },
        handler: ({ id, eventId }) => handle(id, eventId),
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { idErrors: 'ai' },
        handler: ({ events }) => {
          for (const [id, eventId] of events) {
            handle(id, eventId);
          }
          return [];
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { needUpdate: 'b' }, handler: update },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { updatesNeeded: 'ai', idErrors: 'ai' },
        handler: ({ ids: asked }) => ({ updatesNeeded: update() ? asked : [], idErrors: [] }),
      },
    },
    // Trays look for it, though this menu changes only as it opens.
    signals: { LayoutUpdated: { args: { revision: 'u', parent: 'i' } } },
    properties: {
      Version: { type: 'u', access: 'read', value: 3 },
      Status: { type: 's', access: 'read', value: 'normal' },
      TextDirection: { type: 's', access: 'read', value: 'ltr' },
      IconThemePath: { type: 'as', access: 'read', value: [] },
    },
  });
}
