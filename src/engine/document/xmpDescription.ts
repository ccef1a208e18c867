// The description that a document's XMP gives beside its Info dictionary. Many readers look there first.
import { DESCRIPTION_FIELDS, type Description, type DescriptionField } from '../../shared/description';

const DUBLIN_CORE = 'http://purl.org/dc/elements/1.1/';
const PDF = 'http://ns.adobe.com/pdf/1.3/';

interface Property {
  namespace: string;
  /** The usual one. */
  prefix: string;
  name: string;
  list?: 'Alt' | 'Seq' | 'Bag';
}

const dublinCore = (name: string, list: Property['list']): Property => ({ namespace: DUBLIN_CORE, prefix: 'dc', name, list });
const PROPERTIES: Record<DescriptionField, Property[]> = {
  title: [dublinCore('title', 'Alt')],
  author: [dublinCore('creator', 'Seq')],
  subject: [dublinCore('description', 'Alt')],
  keywords: [dublinCore('subject', 'Bag'), { namespace: PDF, prefix: 'pdf', name: 'Keywords' }],
};
const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

/** The packet with these fields of the description, or without those that are empty. All else stays as it is written. */
export function describeInXmp(packet: string, description: Description, fields: DescriptionField[]): string {
  const end = /<\/([\w.-]+):RDF\s*>/.exec(packet);
  if (!end) return packet;
  const rdf = end[1]!;
  const about = new RegExp(`\\s${rdf}:about\\s*=\\s*("[^"]*"|'[^']*')`).exec(packet)?.[1] ?? '""';
  const changed = DESCRIPTION_FIELDS.filter(field => fields.includes(field));
  const added = changed.flatMap(field => {
    const text = description[field].replace(/[&<>]/g, character => ESCAPES[character]!);
    return text ? PROPERTIES[field].map(property => written(property, text, rdf, about)) : [];
  });
  const rest = changed.flatMap(field => PROPERTIES[field]).reduce(without, packet);
  return rest.replace(/<\/[\w.-]+:RDF\s*>/, closing => added.join('') + closing);
}

/** It may be an element, or an attribute of the one around it. */
function without(packet: string, { namespace, prefix, name }: Property): string {
  const declared = packet.matchAll(new RegExp(`xmlns:([\\w.-]+)\\s*=\\s*["']${namespace}["']`, 'g'));
  const prefixes = new Set([prefix, ...Array.from(declared, ([, own]) => own!)]);
  return [...prefixes].reduce((text, own) => {
    const element = new RegExp(`<${own}:${name}(?:\\s[^>]*)?(?:/>|(?<!/)>[^]*?</${own}:${name}\\s*>)`, 'g');
    return text.replace(element, '').replace(new RegExp(`\\s${own}:${name}\\s*=\\s*(?:"[^"]*"|'[^']*')`, 'g'), '');
  }, packet);
}

function written({ namespace, prefix, name, list }: Property, text: string, rdf: string, about: string): string {
  const language = list === 'Alt' ? ' xml:lang="x-default"' : '';
  const value = list ? `<${rdf}:${list}><${rdf}:li${language}>${text}</${rdf}:li></${rdf}:${list}>` : text;
  const property = `<${prefix}:${name}>${value}</${prefix}:${name}>`;
  return `<${rdf}:Description ${rdf}:about=${about} xmlns:${prefix}="${namespace}">${property}</${rdf}:Description>\n`;
}
