import {
  type DescMessage,
  type JsonObject,
  type JsonValue,
  type MessageShape,
  mergeFromJson,
  toJson,
} from '@bufbuild/protobuf';

/** The JSON object of a message: unset fields left out, 64-bit integers as texts, enums by name. */
export function messageToJsonMap<Desc extends DescMessage>(
  schema: Desc,
  message: MessageShape<Desc>,
): JsonObject {
  return toJson(schema, message) as JsonObject;
}

/**
 * Fills a message from such an object. A name that the schema doesn't have is an error, unless the object is
 * an older one from the cache: then what is still known counts.
 */
export function mergeProto3Json<Desc extends DescMessage>(
  schema: Desc,
  message: MessageShape<Desc>,
  json: JsonValue,
  options: { ignoreUnknownFields?: boolean } = {},
): MessageShape<Desc> {
  return mergeFromJson(schema, message, json, options);
}
