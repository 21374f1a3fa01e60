// What every page of the app is set in, also in tests and benchmarks. Later sheets override earlier ones.
import '@fontsource-variable/figtree/index.css'
import './tokens.css'
import './type.css'
import './page.css'
import './textScale.ts'
