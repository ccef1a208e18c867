// Builds the bridge object from the table of its members.
import { CHANNEL_PREFIX, type BridgeMember } from '../shared/bridgeMessages';
import type { Listener, Messenger } from './Messenger';

type Group = Record<string, unknown>;

export function createBridge(members: BridgeMember[], messenger: Messenger): Readonly<Group> {
  const bridge: Group = {};
  const groups = new Set([bridge]);
  for (const member of members) {
    const path = member.path.split('.');
    const name = path.pop()!;
    const group = path.reduce((parent, key) => (parent[key] ??= {}) as Group, bridge);
    const channel = CHANNEL_PREFIX + member.channel;
    group[name] =
      member.kind === 'event'
        ? (listener: Listener) => messenger.listen(channel, listener)
        : (...given: unknown[]) => messenger.invoke(channel, payloadOf(member, given));
    groups.add(group);
  }
  for (const group of groups) Object.freeze(group);
  return bridge;
}

function payloadOf({ names }: BridgeMember, given: unknown[]): unknown {
  return names.length ? Object.fromEntries(names.map((name, index) => [name, given[index]])) : given[0];
}
