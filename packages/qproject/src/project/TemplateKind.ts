const templateKinds = ['standard', 'music', 'podcast', 'sketchpad', 'video'] as const

/** The kind of template that a project was made from. */
export type TemplateKind = (typeof templateKinds)[number]

export const findTemplateKindByName = (name: string): TemplateKind | undefined =>
  templateKinds.find((kind) => kind === name)
