// Runs in each page of the website that the app shows in its frame, and tells the app what the page is about.
;(() => {
  const call = (handler, argument) => parent.postMessage({ handler, argument }, location.origin)
  const tellRequest = (url) => call('ajaxHandler', new URL(url, document.baseURI).href)

  const { fetch } = window
  window.fetch = (resource, options) => {
    tellRequest(resource instanceof Request ? resource.url : resource)
    return fetch(resource, options)
  }
  const { open } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.open = function (method, url, ...rest) {
    tellRequest(url)
    return open.call(this, method, url, ...rest)
  }

  let isDialogOpen = false
  const look = () => {
    const isOpen = document.querySelector('dialog[open], [aria-modal="true"]') !== null
    if (isOpen !== isDialogOpen) call('dialogStateChanged', isOpen)
    isDialogOpen = isOpen
  }
  const changes = { subtree: true, childList: true, attributeFilter: ['open', 'aria-modal'] }
  new MutationObserver(look).observe(document, changes)
})()
