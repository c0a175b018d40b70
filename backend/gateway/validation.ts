/*
 * Refuses requests with oversized texts, lists or maps, or with numbers out of range, before the
 * next handler runs. The interceptor reflects on the request, `checkMessage` walks its set fields,
 * and `checkValue` picks the check for a value or goes back to `checkMessage` for a nested
 * message. Limits are found by field name at whatever depth, so a new field that reuses a listed
 * name gets that limit too. The first violation throws and ends the walk.
 */
import type { DescField, DescMessage } from '@bufbuild/protobuf';
import { isReflectMessage, type ReflectMessage, reflect } from '@bufbuild/protobuf/reflect';
import type { Interceptor } from '@connectrpc/connect';
import { type ApiError, invalidArgument } from './errors';

const MAX_TEXT_LENGTH = 1000;
const maxTextLengths: Record<string, number> = {
  nickname: 20,
  intro: 500,
  remark: 20,
  name: 30,
  contactPhone: 30,
  contactWechat: 30,
  address: 200,
  locationAddress: 200,
  content: 2000,
  description: 2000,
  /** This limit is high, because the field contains an entry for each conversation. */
  lastMsgSeqs: 200_000,
};

const MAX_ITEMS = 1000;
const maxItemCounts: Record<string, number> = {
  images: 9,
  screenshot: 9,
  contactExtra: 10,
  contacts: 20,
  mentions: 50,
};

/** Allowed ranges by field name, or by "message.field" if the name has different meanings. */
const numberRanges: Record<string, { min: number; max: number }> = {
  'UpdateInfoReq.height': { min: 0, max: 250 },
  'UpdateInfoReq.weight': { min: 0, max: 300 },
  lat: { min: -90, max: 90 },
  lng: { min: -180, max: 180 },
  Lat: { min: -90, max: 90 },
  Lng: { min: -180, max: 180 },
  latitude: { min: -90, max: 90 },
  longitude: { min: -180, max: 180 },
  videoDuration: { min: 0, max: 3600 },
};

/** The app's labels for some fields. Errors about other fields contain the field's technical name. */
const labels: Record<string, { zh: string; en: string }> = {
  nickname: { zh: '昵称', en: 'Nickname' },
  intro: { zh: '简介', en: 'Bio' },
  remark: { zh: '备注', en: 'Alias' },
  name: { zh: '名称', en: 'Name' },
  content: { zh: '内容', en: 'Text' },
  description: { zh: '描述', en: 'Description' },
  address: { zh: '地址', en: 'Address' },
  images: { zh: '图片', en: 'Images' },
  height: { zh: '身高', en: 'Height' },
  weight: { zh: '体重', en: 'Weight' },
};

/** Rejects values that the app's forms don't allow. Services store most fields without another check. */
export const checkFields: Interceptor = (next) => (request) => {
  // A streaming request carries an async iterable instead of one message, so there is no single
  // message to reflect on.
  if (!request.stream) checkMessage(reflect(request.method.input, request.message));
  return next(request);
};

function checkMessage(message: ReflectMessage): void {
  for (const field of message.fields) {
    // Fields without explicit presence count as unset at their zero value, so a plain 0 isn't
    // checked. Each range above contains 0, and a new one that excludes it would not catch a
    // missing number.
    if (!message.isSet(field)) continue;
    if (field.fieldKind === 'list') {
      const list = message.get(field);
      checkSize(field, list.size, maxItemCounts, MAX_ITEMS, 'items');
      for (const item of list) checkValue(message.desc, field, item);
    } else if (field.fieldKind === 'map') {
      const map = message.get(field);
      checkSize(field, map.size, maxItemCounts, MAX_ITEMS, 'items');
      for (const [key, value] of map) {
        checkValue(message.desc, field, key);
        checkValue(message.desc, field, value);
      }
    } else {
      checkValue(message.desc, field, message.get(field));
    }
  }
}

function checkValue(message: DescMessage, field: DescField, value: unknown): void {
  // The length is in UTF-16 units. An emoji such as 😀 takes two, so eleven of them count as 22 and
  // exceed the 20 of a nickname.
  if (typeof value === 'string')
    checkSize(field, value.length, maxTextLengths, MAX_TEXT_LENGTH, 'characters');
  else if (typeof value === 'number') checkNumber(message, field, value);
  else if (isReflectMessage(value)) checkMessage(value);
}

function checkSize(
  field: DescField,
  size: number,
  limits: Record<string, number>,
  defaultLimit: number,
  unit: 'items' | 'characters',
): void {
  const max = limits[field.name] ?? defaultLimit;
  if (size > max) throw fieldError(field, `最多${max}`, `${max} ${unit} at most`);
}

function checkNumber(message: DescMessage, field: DescField, value: number): void {
  // The entry for the message wins over the general one. `height` has only an entry for
  // `UpdateInfoReq`, so in other messages it has no range.
  const range = numberRanges[`${message.name}.${field.name}`] ?? numberRanges[field.name];
  // Negating the whole condition also rejects NaN, for which both comparisons are false.
  if (range && !(value >= range.min && value <= range.max))
    throw fieldError(field, `${range.min}至${range.max}`, `${range.min} to ${range.max}`);
  if (!Number.isFinite(value)) throw fieldError(field, '必须是数字', 'must be a number');
}

const fieldError = ({ name }: DescField, zh: string, en: string): ApiError =>
  invalidArgument(`${labels[name]?.zh ?? name}不符合要求（${zh}）`, `${labels[name]?.en ?? name}: ${en}`);
