import { setHostOnline } from '../projects/hosts';
import type { World } from '../world/world';

const STAY_MS = 150_000;

/** A notebook that its owner carries about: every few minutes it goes away, or comes back. */
export class HostLife {
  private readonly timer: NodeJS.Timeout;

  constructor(world: World, deviceId: string) {
    this.timer = setInterval(() => {
      const device = world.devices.get(deviceId);
      if (device) setHostOnline(world, device, !device.online);
    }, STAY_MS).unref();
  }

  close(): void {
    clearInterval(this.timer);
  }
}
