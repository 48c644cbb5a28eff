import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

const [ivLength, tagLength] = [12, 16];

/** Keeps the master key, such as the system's keychain. */
export interface KeyKeeper {
  getPassword(): Promise<string | null | undefined>;
  setPassword(text: string): Promise<void>;
}

/**
 * The system's keychain. On Linux the Secret Service, since the package's default, the kernel keyring, is lost on
 * reboot.
 */
async function systemKeeper(service: string): Promise<KeyKeeper> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  return new AsyncEntry(service, 'master key', { linux: { store: 'secret-service' } });
}

/** An in-memory keychain, so that tests leave the person's own alone. */
export function forgetfulKeeper(): () => Promise<KeyKeeper> {
  let master: string | undefined;
  const keeper = { getPassword: async () => master, setPassword: async (text: string) => void (master = text) };
  return async () => keeper;
}

/** Encrypts small secrets with a key that only this person's account on this machine can read. */
export class SecretStore {
  readonly #keeper: () => Promise<KeyKeeper>;

  constructor(service: string, keeper: () => Promise<KeyKeeper> = () => systemKeeper(service)) {
    this.#keeper = keeper;
  }

  async isAvailable(): Promise<boolean> {
    try {
      return (await this.#masterKey()).length === 32;
    } catch {
      return false; // a locked or missing keychain
    }
  }

  async encrypt(text: string): Promise<Buffer> {
    const iv = randomBytes(ivLength);
    const cipher = createCipheriv('aes-256-gcm', await this.#masterKey(), iv);
    const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), content]);
  }

  async decrypt(bytes: Buffer): Promise<string> {
    const decipher = createDecipheriv('aes-256-gcm', await this.#masterKey(), bytes.subarray(0, ivLength));
    decipher.setAuthTag(bytes.subarray(ivLength, ivLength + tagLength));
    return decipher.update(bytes.subarray(ivLength + tagLength), undefined, 'utf8') + decipher.final('utf8');
  }

  async #masterKey(): Promise<Buffer> {
    const keeper = await this.#keeper();
    if (!(await keeper.getPassword())) await keeper.setPassword(randomBytes(32).toString('base64'));
    return Buffer.from((await keeper.getPassword()) ?? '', 'base64');
  }
}
