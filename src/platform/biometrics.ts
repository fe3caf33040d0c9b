import { asText } from '../core/wire_json';
import type { HostBridge } from './host_bridge';
import type { KeyValueStorage } from './key_value_storage';

/** `refused`: the member or the system broke it off. `missing`: there is nothing that could ask. */
export type BiometricAnswer =
  'confirmed' | 'refused' | 'notEnrolled' | 'noHardware' | 'lockedOut' | 'missing';

export interface BiometricPrompt {
  readonly title: string;
  readonly hint: string;
  readonly cancel: string;
  /** The member is about to rely on it from now on: nothing from before counts. */
  readonly anew: boolean;
}

/** The device's check of a finger or a face. */
export interface Biometrics {
  canCheck(): Promise<boolean>;
  isEnrolled(): Promise<boolean>;
  authenticate(prompt: BiometricPrompt): Promise<BiometricAnswer>;
}

/** The browser's own check where it has one, else that of a host app. */
export class DeviceBiometrics implements Biometrics {
  readonly #browser: Biometrics;
  readonly #host: Biometrics;

  constructor(host: HostBridge, storage: KeyValueStorage) {
    this.#browser = new BrowserBiometrics(storage);
    this.#host = new HostBiometrics(host);
  }

  async canCheck(): Promise<boolean> {
    return (await this.#chosen()).canCheck();
  }

  async isEnrolled(): Promise<boolean> {
    return (await this.#chosen()).isEnrolled();
  }

  async authenticate(prompt: BiometricPrompt): Promise<BiometricAnswer> {
    return (await this.#chosen()).authenticate(prompt);
  }

  async #chosen(): Promise<Biometrics> {
    return (await this.#browser.canCheck()) ? this.#browser : this.#host;
  }
}

const keyName = 'kelvo.biometrics.key';

/**
 * The browser checks the member before it uses a key that never leaves the device. That it did is all that counts
 * here, so nobody looks at what the key has signed.
 */
class BrowserBiometrics implements Biometrics {
  readonly #storage: KeyValueStorage;

  constructor(storage: KeyValueStorage) {
    this.#storage = storage;
  }

  /** Says yes only when the member has set something up, so there is no more to ask. */
  async canCheck(): Promise<boolean> {
    // An address that is a bare number may have no keys.
    if (/^[\d.]+$|^\[/.test(location.hostname)) return false;
    const { PublicKeyCredential: keys } = globalThis as Partial<typeof globalThis>;
    try {
      return (await keys?.isUserVerifyingPlatformAuthenticatorAvailable()) ?? false;
    } catch {
      return false;
    }
  }

  isEnrolled(): Promise<boolean> {
    return this.canCheck();
  }

  async authenticate({ title, anew }: BiometricPrompt): Promise<BiometricAnswer> {
    try {
      const key = anew ? undefined : await this.#storage.read(keyName);
      if (key) await this.#askWithKey(key);
      else await this.#makeKey(title);
      return 'confirmed';
    } catch (error) {
      return (error as Error).name === 'NotSupportedError' ? 'missing' : 'refused';
    }
  }

  async #askWithKey(id: string): Promise<void> {
    await navigator.credentials.get({
      publicKey: {
        challenge: crypto.getRandomValues(new Uint8Array(32)),
        allowCredentials: [
          {
            type: 'public-key',
            id: Uint8Array.from(atob(id), (byte) => byte.charCodeAt(0)),
            transports: ['internal'],
          },
        ],
        userVerification: 'required',
      },
    });
  }

  async #makeKey(title: string): Promise<void> {
    const made = (await navigator.credentials.create({
      publicKey: {
        challenge: crypto.getRandomValues(new Uint8Array(32)),
        rp: { name: title },
        // Always the same, so that a new key takes the old one's place.
        user: { id: new TextEncoder().encode(keyName), name: title, displayName: title },
        pubKeyCredParams: [
          { type: 'public-key', alg: -7 },
          { type: 'public-key', alg: -257 },
        ],
        authenticatorSelection: {
          authenticatorAttachment: 'platform',
          residentKey: 'discouraged',
          userVerification: 'required',
        },
      },
    })) as PublicKeyCredential;
    const id = new Uint8Array(made.rawId);
    await this.#storage.write(keyName, btoa(String.fromCharCode(...id)));
  }
}

const channel = 'kelvo_mobile/biometrics';

class HostBiometrics implements Biometrics {
  readonly #host: HostBridge;

  constructor(host: HostBridge) {
    this.#host = host;
  }

  async canCheck(): Promise<boolean> {
    return (await this.#host.call(channel, 'canCheck')) === true;
  }

  async isEnrolled(): Promise<boolean> {
    return (await this.#host.call(channel, 'isEnrolled')) === true;
  }

  /** The host answers with one of the names of `BiometricAnswer`. */
  async authenticate({ title, hint, cancel }: BiometricPrompt): Promise<BiometricAnswer> {
    try {
      const args = { title, hint, cancel };
      const answer = asText(await this.#host.callOrThrow(channel, 'authenticate', args));
      return answers.find((known) => known === answer) ?? 'refused';
    } catch {
      return 'missing';
    }
  }
}

const answers: readonly BiometricAnswer[] = [
  'confirmed',
  'refused',
  'notEnrolled',
  'noHardware',
  'lockedOut',
  'missing',
];
