import '../ui/themes/appStyles.ts'

// Otherwise the first test would be set in whatever font the system has.
await document.fonts.load('16px "Figtree Variable"')
