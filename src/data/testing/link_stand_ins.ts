import type { WsConnectionManager } from '../link/ws_connection_manager';
import type { WsSocket, WsSocketEvents, WsSocketOpener } from '../link/ws_socket';

/** Sockets whose other end the test plays. */
export class StandInSockets {
  readonly all: StandInSocket[] = [];

  readonly open: WsSocketOpener = (_url, events) => {
    const socket = new StandInSocket(events);
    this.all.push(socket);
    return socket;
  };

  get last(): StandInSocket {
    const last = this.all.at(-1);
    if (!last) throw new Error('no socket was opened');
    return last;
  }
}

class StandInSocket implements WsSocket {
  readonly sent: Record<string, unknown>[] = [];
  closed = false;
  readonly #events: WsSocketEvents;

  constructor(events: WsSocketEvents) {
    this.#events = events;
  }

  add(text: string): void {
    this.sent.push(JSON.parse(text));
  }

  close(): void {
    if (this.closed) return;
    this.closed = true;
    this.#events.onClosed();
  }

  get sentKinds(): unknown[] {
    return this.sent.map(({ kind }) => kind);
  }

  accept(): void {
    this.#events.onOpen();
  }

  hear(envelope: object): void {
    this.hearRaw(JSON.stringify(envelope));
  }

  hearRaw(frame: unknown): void {
    this.#events.onFrame(frame);
  }
}

type Receivers = ConstructorParameters<typeof WsConnectionManager>[0]['receivers'];

/** Stands in for every store of the manager and notes its calls, as in "contacts.setBackground true". */
export function storesThatNote(calls: string[]): Receivers {
  const noting = (name: string) => async (fact?: unknown) => {
    calls.push(typeof fact === 'boolean' ? `${name} ${fact}` : name);
  };
  const store = (name: string) =>
    new Proxy({}, { get: (_, key: string) => noting(`${name}.${key}`) });
  return new Proxy({} as Receivers, {
    get: (_, name: string) => (name === 'onUserUpdated' ? noting(name) : store(name)),
  });
}
