interface DeviceReportSetup {
  reportDevice(registrationId: string, platform: string): Promise<unknown>;
  currentMemberId(): string | undefined;
}

const retryDelay = 30_000;
const mostFailures = 5;

/** Tells the server which device pushes for the member go to: once, and again while that fails. */
export class DeviceReport {
  readonly #setup: DeviceReportSetup;
  #registrationId: string | undefined;
  /** Member and device as the server knows them, and as it is being told. */
  #reported: string | undefined;
  #reporting: string | undefined;
  #failures = 0;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;
  /** Raised by each attempt and at sign-out: the outcome of an earlier one counts no more. */
  #attempt = 0;

  constructor(setup: DeviceReportSetup) {
    this.#setup = setup;
  }

  get registrationId(): string | undefined {
    return this.#registrationId;
  }

  setRegistrationId(id: string): void {
    if (id !== this.#registrationId) this.#failures = 0;
    this.#registrationId = id;
    this.#report();
  }

  /** Tries now, however often it failed before. */
  reportAnew(): void {
    this.#failures = 0;
    this.#report();
  }

  clearOnLogout(): void {
    this.#attempt += 1;
    this.#reported = undefined;
    this.#reporting = undefined;
    this.#failures = 0;
    clearTimeout(this.#retryTimer);
  }

  dispose(): void {
    clearTimeout(this.#retryTimer);
  }

  #report(): void {
    clearTimeout(this.#retryTimer);
    const registrationId = this.#registrationId;
    const memberId = this.#setup.currentMemberId();
    if (!registrationId || !memberId) return;
    const key = `${memberId}:${registrationId}`;
    if (key === this.#reported || key === this.#reporting) return;
    this.#reporting = key;
    const attempt = ++this.#attempt;
    this.#setup.reportDevice(registrationId, 'android').then(
      () => {
        if (attempt !== this.#attempt) return;
        this.#reporting = undefined;
        this.#reported = key;
        this.#failures = 0;
      },
      () => {
        if (attempt !== this.#attempt) return;
        this.#reporting = undefined;
        this.#failures += 1;
        if (this.#failures >= mostFailures) return;
        this.#retryTimer = setTimeout(() => this.#report(), retryDelay);
      },
    );
  }
}
