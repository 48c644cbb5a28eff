// The part of the package that we use; it has no types of its own.
declare module 'x11' {
  import type { EventEmitter } from 'node:events';

  type Answer<T> = (error: Error | null, result: T) => void;

  export interface XClient extends EventEmitter {
    /** The atoms that it has been asked for, by name: nothing is asked of the server twice. */
    atoms: Record<string, number>;
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    GetProperty(
      remove: 0 | 1,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<{ type: number; format: number; data: Buffer }>,
    ): void;
    ChangeProperty(
      mode: 0 | 2,
      window: number,
      name: number,
      type: number,
      unit: 8 | 32,
      data: number[] | Buffer,
    ): void;
    ChangeWindowAttributes(window: number, values: { eventMask: number }): void;
    DeleteProperty(window: number, name: number): void;
    SendEvent(window: number, propagate: boolean, mask: number, event: Buffer | SelectionNotify): void;
    AllocID(): number;
    CreateWindow(id: number, parent: number, x: number, y: number, width: number, height: number): void;
    SetSelectionOwner(owner: number, selection: number): void;
    ConvertSelection(requestor: number, selection: number, target: number, property: number): void;
    GetGeometry(window: number, answer: Answer<{ width: number; height: number }>): void;
    QueryPointer(window: number, answer: Answer<{ rootX: number; rootY: number }>): void;
    require<E extends keyof Extensions>(extension: E, answer: Answer<Extensions[E]>): void;
    terminate(): void;
  }

  export interface SelectionNotify {
    type: 31;
    name: 'SelectionNotify';
    seq: number;
    time: number;
    requestor: number;
    selection: number;
    target: number;
    property: number;
  }

  export type SelectionEvent =
    | SelectionNotify
    | (Omit<SelectionNotify, 'type' | 'name'> & { name: 'SelectionRequest' | 'SelectionClear' });

  export interface Extensions {
    randr: Randr;
    xtest: {
      FakeInput(type: number, key: number, delay: number, window: number, x: number, y: number): void;
    };
  }

  export interface Randr {
    GetScreenResourcesCurrent(window: number, answer: Answer<{ crtcs: number[]; config_timestamp: number }>): void;
    GetCrtcInfo(
      crtc: number,
      timestamp: number,
      answer: Answer<{ x: number; y: number; width: number; height: number }>,
    ): void;
  }

  export interface XDisplay {
    client: XClient;
    screen: { root: number; pixel_width: number; pixel_height: number }[];
  }

  const x11: { createClient(answer: Answer<XDisplay>): XClient };
  export default x11;
}
