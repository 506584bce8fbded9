document.body.textContent = 'message';
