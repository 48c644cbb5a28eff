import { create, createFileRegistry, type FileRegistry } from '@bufbuild/protobuf';
import {
  FieldDescriptorProto_Label as Label,
  FieldDescriptorProto_Type as Type,
  FileDescriptorProtoSchema,
} from '@bufbuild/protobuf/wkt';
import type { Schema } from '../../../scripts/generate-schema.ts';

const plainTypes: Record<string, Type> = {
  string: Type.STRING,
  bool: Type.BOOL,
  float: Type.FLOAT,
  int32: Type.INT32,
  int64: Type.INT64,
  uint64: Type.UINT64,
};

/** The same schema in the library's own classes, to hold ours against. */
export function referenceSchema({ enums, messages }: Schema): FileRegistry {
  const enumNames = new Set(enums.map((each) => each.name));
  const typed = (type: string): { type: Type; typeName?: string } =>
    plainTypes[type]
      ? { type: plainTypes[type] }
      : { type: enumNames.has(type) ? Type.ENUM : Type.MESSAGE, typeName: `.protoapi.${type}` };
  const file = create(FileDescriptorProtoSchema, {
    name: 'protoapi.proto',
    package: 'protoapi',
    syntax: 'proto3',
    enumType: enums.map(({ name, members }) => ({ name, value: members })),
    messageType: messages.map(({ name, fields }) => {
      const entryName = (field: string): string => `${field[0]!.toUpperCase()}${field.slice(1)}Entry`;
      return {
        name,
        field: fields.map(({ name: field, number, type, shape }) => ({
          name: field,
          number,
          label: shape === 'one' ? Label.OPTIONAL : Label.REPEATED,
          ...(shape === 'map'
            ? { type: Type.MESSAGE, typeName: `.protoapi.${name}.${entryName(field)}` }
            : typed(type)),
        })),
        nestedType: fields
          .filter((field) => field.shape === 'map')
          .map(({ name: field, type }) => ({
            name: entryName(field),
            options: { mapEntry: true },
            field: [
              { name: 'key', number: 1, label: Label.OPTIONAL, type: Type.STRING },
              { name: 'value', number: 2, label: Label.OPTIONAL, ...typed(type) },
            ],
          })),
      };
    }),
  });
  return createFileRegistry(file, () => undefined);
}
