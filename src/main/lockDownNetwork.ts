// Keeps the program offline, and keeps a record of what the page asked for.
import type { NetworkGuard } from '../desktop/types';

/** Both lists only grow. */
export interface NetworkRecords {
  /** What would have left the machine. */
  networkAttempts: string[];
  allRequests: string[];
}

export function lockDownNetwork(network: NetworkGuard): NetworkRecords {
  const records: NetworkRecords = { networkAttempts: [], allRequests: [] };
  network.appendSwitch('host-resolver-rules', 'MAP * ~NOTFOUND');
  network.appendSwitch('disable-background-networking');
  network.appendSwitch('no-proxy-server');
  network.refusePermissions();
  network.intercept(url => {
    const leavesMachine = /^(http|ws)s?:/.test(url);
    records.allRequests.push(url);
    if (leavesMachine) records.networkAttempts.push(url);
    return !leavesMachine;
  });
  return records;
}
