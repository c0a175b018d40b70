import {
  type DescMessage,
  type JsonObject,
  type JsonValue,
  type MessageShape,
  mergeFromJson,
  toJson,
} from '@bufbuild/protobuf';

/**
 * Converts a message to a JSON object. Unset fields are left out,
 * 64-bit integers become strings, and enum values become names.
 */
export function messageToJsonMap<Desc extends DescMessage>(
  schema: Desc,
  message: MessageShape<Desc>,
): JsonObject {
  return toJson(schema, message) as JsonObject;
}

/** Fills a message from a JSON object. Throws on unknown fields unless `ignoreUnknownFields` is set. */
export function mergeProto3Json<Desc extends DescMessage>(
  schema: Desc,
  message: MessageShape<Desc>,
  json: JsonValue,
  options: { ignoreUnknownFields?: boolean } = {},
): MessageShape<Desc> {
  return mergeFromJson(schema, message, json, options);
}
